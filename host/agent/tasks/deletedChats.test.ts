/*
 * Plays through a start of the program after a chat's folder has vanished without any cleaning up.
 * Each test builds chats in a temporary project, removes a folder directly on the disk, runs the
 * clean-up and compares the ids that are still listed.
 */
import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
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
afterEach(() => rm(project, { recursive: true, maxRetries: 10, force: true }));

const here = () => projectIn(project);
/**
 * A chat with a parent is made headless, as an agent's chat is.
 */
const add = (id: string, parentSessionId?: string) =>
  chats.create(here(), {
    id,
    title: id,
    ...(parentSessionId && { parentSessionId, sessionType: "headless" }),
  });
/** Removes what the program's next start would remove. */
async function clearLeft(): Promise<void> {
  // The tasks are opened only now, so that they include a task file that the test has just
  // written.
  const tasks = await openTasks(join(project, "data"), new Windows());
  const agent = { tasks, runs: { abortChat: async () => {} }, notifications: { clear: () => {} } };
  // The clean-up spares chats that were updated after followDeletedChats was called, so this call
  // must come after the chats are made.
  await followDeletedChats({ chats, agent, reportDamage: console.error })(here());
}
const ids = async () => (await chats.records(here())).map(({ id }) => id).sort();

it("clears agents' chats that nobody can reach, and no others", async () => {
  // The parent of "ofThere" stays, while the other six lose theirs. Of these, "left" and "found"
  // must go. The rest are kept by a tab, by isOpen, by an id in the copy's history and by the id
  // of a call.
  const [ofThere, left, found, inTab, shown, copied, stopped] = Array.from({ length: 7 }, () => randomUUID());
  for (const id of ["there", "gone"]) await add(id);
  await add(ofThere, "there");
  for (const id of [left, found, inTab, shown, copied, stopped]) await add(id, "gone");
  await chats.change(here(), shown, () => ({ isOpen: true }));
  await writeFile(join(chats.projectFolder(here()), "layout.json"), JSON.stringify({ tabs: [inTab] }));
  // The copy is made after the agents' chats, since chats older than the oldest of them aren't
  // searched.
  await add("copy");
  // The file is read in pieces of 64 KiB, and the first id lies on the border of two. The second comes from a search.
  const history = `${"x".repeat(64 * 1024 - 20)}"session_id":"${copied}" "call_7" "chat_id ${found}"`;
  // The id starts at 65,516 + 14 = 65,530, so 6 of its 36 characters are in the first piece. It is
  // found because the end of each piece is carried over to the next.
  await writeFile(join(chats.folder(here(), "copy").path, HISTORY_FILE), history);
  await rm(chats.folder(here(), "gone").path, { recursive: true });

  // The copy's history has only "call_7" for this agent, which counts because the task's status is
  // "cancelled".
  const task = { id: "agent-1", sessionId: "gone", childSessionId: stopped, toolCallId: "call_7" };
  await mkdir(join(project, "data/tasks"), { recursive: true });
  await writeFile(
    join(project, "data/tasks/agent-1.json"),
    JSON.stringify({ ...task, status: "cancelled", createdAt: 1 }),
  );

  await clearLeft();
  expect(await ids()).toEqual([ofThere, inTab, shown, copied, stopped, "copy", "there"].sort());
  // The agent's chat now belongs to the copy, so it no longer hangs on a deleted parent.
  expect(await chats.record(here(), copied)).toMatchObject({ parentSessionId: "copy" });
});

it("clears nothing where the chats can't be listed", async () => {
  await add("gone");
  await add("left", "gone");
  await rm(chats.folder(here(), "gone").path, { recursive: true });
  const folder = chats.projectFolder(here());
  await rm(folder, { recursive: true });
  // A file in place of the folder still passes the check that the path exists, so the clean-up
  // gets as far as listing the chats, and fails there.
  await writeFile(folder, "");
  await expect(clearLeft()).rejects.toThrow("ENOTDIR");
  expect(await ids()).toEqual(["gone", "left"]);
});
