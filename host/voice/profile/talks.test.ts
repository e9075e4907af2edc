/*
 * Tests the stored conversations with real files in a temporary folder and with settings held in
 * memory. `idsIn` opens a new store for each read, so it shows what reached the disk, not what an
 * earlier store remembers.
 */
import { appendFile, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { CompanionMessage } from "../../../contract";
import { unmovedProjects } from "../../../tests/support/unmovedProjects";
import { projectIn } from "../../storage/knownProjects";
import { openTalks } from "./openTalks";

let folder: string;
let stored: Record<string, unknown>;
const settings = {
  get: (key: string) => stored[key],
  delete: async (key: string) => void delete stored[key],
};
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "talks-"));
  stored = {};
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10, force: true }));

const open = () => openTalks(join(folder, "talks"), settings, unmovedProjects);
const say = (id: string): CompanionMessage => ({
  id,
  role: "user",
  text: `words ${id}`,
  createdAt: Date.now() + 1000,
  isComplete: true,
  via: "text",
});
const idsIn = async (project: string) => (await open().read(projectIn(project))).messages.map(({ id }) => id);

it("keeps what two windows say at once, also behind a line that a crash cut short", async () => {
  const talks = open();
  await Promise.all(["a", "b"].map((id) => talks.add(projectIn("/p"), { messages: [say(id)] })));
  const [file] = await readdir(join(folder, "talks"));
  // This line has no end. The next `add` starts with a line break, so "c" gets a line of its own
  // and just the broken one is skipped.
  await appendFile(join(folder, "talks", file), '\n{"messages":[{"id":"half');
  await talks.add(projectIn("/p"), { messages: [say("c")], recap: "So far." });
  expect(await idsIn("/p")).toEqual(["a", "b", "c"]);
  expect(await open().read(projectIn("/p"))).toMatchObject({ recap: "So far." });
  await talks.clear(projectIn("/p"));
  expect(await idsIn("/p")).toEqual([]);
});

it("takes over the talks that once lay in the settings, and keeps those of twenty projects", async () => {
  const talkOf = (number: number) => [
    `/p${number}`,
    { messages: [say(`${number}`)], recap: "", lastClosedAt: number, tourOfferedAt: 5 },
  ];
  // These aren't in the order of `lastClosedAt`, so `takeOver` has to sort them for "/p1" to get
  // the oldest file.
  stored.companionSessions = { byProject: Object.fromEntries([3, 1, 2].map(talkOf)) };
  expect(await open().read(projectIn("/p2"))).toMatchObject({
    messages: [{ text: "words 2" }],
    tourOfferedAt: 5,
  });
  expect(stored).toEqual({});
  const talks = open();
  // Three moved talks and 19 new ones make 22, so the two oldest files, those of "/p1" and "/p2",
  // are deleted.
  for (let number = 4; number <= 22; number++)
    await talks.add(projectIn(`/p${number}`), { messages: [say("x")] });
  expect(await readdir(join(folder, "talks"))).toHaveLength(20);
  expect([await idsIn("/p1"), await idsIn("/p22")]).toEqual([[], ["x"]]);
});

it("shortens a long talk, and brings nothing back that was forgotten", async () => {
  const talks = open();
  for (let number = 0; number < 1001; number++)
    await talks.add(projectIn("/p"), { messages: [say(`${number}`)] });
  // 1001 added lines are more than twice 500, so the first read rewrites the file with the newest
  // 500 messages. The second read starts from the shortened file.
  for (const _again of [1, 2]) expect(await idsIn("/p")).toHaveLength(500);
  const late = { ...say("late"), createdAt: Date.now() - 1000 };
  // The message is added after the deletion but was created before it, so it's dropped.
  await Promise.all([talks.forget(), talks.add(projectIn("/p"), { messages: [late] })]);
  expect(await idsIn("/p")).toEqual([]);

  // The file's name comes from the id alone, so the other folder doesn't matter.
  await talks.clear({ id: "/p", folder: "/renamed" });
  await talks.add(projectIn("/p"), { messages: [late] });
  expect(await idsIn("/p")).toEqual([]);
});
