import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { HISTORY_FILE } from "../../chats/history/openHistories";
import { OpenChats } from "../../chats/openChats";
import { projectIn } from "../../storage/knownProjects";
import { Windows } from "../../windows/windows";
import { followDeletedChats } from "./deletedChats";
import { openTasks } from "./tasks";

let project: string;
let chats: OpenChats;

beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), "deleted-"));
  chats = new OpenChats({ profile: "default", newChatMode: () => 4, reportDamage: console.error });
});
afterEach(() => rm(project, { recursive: true, force: true }));

const here = () => projectIn(project);
const add = (id: string, parentSessionId?: string) =>
  chats.create(here(), {
    id,
    title: id,
    ...(parentSessionId && { parentSessionId, sessionType: "headless" }),
  });
const ids = async () => (await chats.records(here())).map(({ id }) => id).sort();

it("deletes a chat's agents with it, except those that a copy of the chat still shows", async () => {
  const [ofThere, left, copied, stopped] = Array.from({ length: 4 }, () => randomUUID());
  for (const id of ["there", "gone"]) await add(id);
  await add(ofThere, "there");
  for (const id of [left, copied, stopped]) await add(id, "gone");
  await add("copy");
  await writeFile(join(chats.folder(here(), "copy").path, HISTORY_FILE), `${copied} "call_7"`);
  const task = { id: "agent-1", sessionId: "gone", childSessionId: stopped, toolCallId: "call_7" };
  await mkdir(join(project, "data/tasks"), { recursive: true });
  await writeFile(
    join(project, "data/tasks/agent-1.json"),
    JSON.stringify({ ...task, status: "cancelled", createdAt: 1 }),
  );
  const tasks = await openTasks(join(project, "data"), new Windows());
  const agent = { tasks, runs: { abortChat: async () => {} }, notifications: { clear: () => {} } };
  followDeletedChats({ chats, agent, reportDamage: console.error });

  await chats.remove(here(), "gone");
  await vi.waitFor(async () =>
    expect(await ids()).toEqual([ofThere, copied, stopped, "copy", "there"].sort()),
  );
  expect(await chats.record(here(), copied)).toMatchObject({ parentSessionId: "copy" });
});
