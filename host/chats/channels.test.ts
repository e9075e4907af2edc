/*
 * Tests the chat requests as a window would make them, against real files in a temporary project
 * folder that each test gets anew. `ask` calls a request's handler, and `start` replaces `chats`
 * with a fresh object on the same folder. So what a test still finds after `start` must have come
 * from the disk. Where a request can't show enough, the tests read the files or call `chats`
 * directly.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Answer, ChatMessage, PermissionMode, RequestChannel, Requests } from "../../contract";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import { type Project, projectIn } from "../storage/knownProjects";
import { createSeals } from "../storage/seals";
import { chatsChannels } from "./channels";
import type { ChatChange } from "./chats";
import { message } from "./history/testTree";
import { OpenChats } from "./openChats";
import { UnsentMessages } from "./unsentMessages";

let project: string;
let chats: OpenChats;
let lastChosenMode: PermissionMode;
/**
 * The seals are shared by all tests and aren't replaced by `start`, so a simulated restart keeps
 * them.
 */
const seals = createSeals();
const page = { windowId: "1", pageId: "1" };

/**
 * A function, because `project` changes before each test.
 */
const here = () => projectIn(project);

/** Simulates a restart: nothing is in memory. */
const start = () => {
  chats = new OpenChats({
    profile: "default",
    // Read at each call, so a test can change `lastChosenMode` without a restart.
    newChatMode: () => lastChosenMode,
    seals,
    reportDamage: console.error,
    unsent: new UnsentMessages(
      join(project, "unsent"),
      { has: () => false, isOpen: () => false },
      console.error,
    ),
  });
};
beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), "chats-"));
  lastChosenMode = 4;
  start();
});
afterEach(() => rm(project, { recursive: true, maxRetries: 10, force: true }));

async function ask<C extends RequestChannel>(
  channel: C,
  ...args: Parameters<Requests[C]>
): Promise<Answer<C>> {
  // The handlers are made anew for each call, since `start` replaces `chats` and older handlers
  // would keep the previous object.
  const handlers = chatsChannels({ chats, known: unmovedProjects }).requests as Record<
    string,
    (...args: unknown[]) => unknown
  >;
  return (await handlers[channel](page, ...args)) as Answer<C>;
}
const ids = async (channel: "chat:get-all-chats" | "chat:get-active-chats") =>
  (await ask(channel, project)).map(({ id }) => id);
/**
 * Stores a message without creating the chat first. The chat then comes into being with its first
 * message.
 */
const say = (chatId: string, one: ChatMessage = message("u1", null)) =>
  ask("chat:append-conversation-node", { projectPath: project, chatId, message: one });

it("keeps which chats are open and current, newest first, over a restart", async () => {
  for (const id of ["a", "b", "c"]) {
    await ask("chat:create-chat", project, `Chat ${id}`, id);
    // Two milliseconds apart, the chats get different times, so their order is definite.
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
  // The slash at the end still names the same project, and a known id is returned instead of
  // making a second chat.
  expect(await ask("chat:create-chat", `${project}/`, "Other title", "a")).toBe("a");
  expect(await ask("chat:close-chat", project, "b")).toBe(true);
  expect(await ask("chat:rename-chat", project, "a", "Renamed")).toBe(true);
  expect(await ask("chat:rename-chat", project, "unknown", "x")).toBe(false);
  // With `true` at the end, the new title doesn't replace the one that was given by renaming. The
  // search below still finds "Renamed".
  expect(await ask("chat:rename-chat", project, "a", "Made up", true)).toBe(false);
  start();
  // The latest change counts, not the creation: "a" was renamed last, "b" was closed before that,
  // and "c" hasn't changed since it was made.
  expect(await ids("chat:get-all-chats")).toEqual(["a", "b", "c"]);
  expect(await ids("chat:get-active-chats")).toEqual(["a", "c"]);
  expect(await ask("chat:get-current-chat-id", project)).toBe("c");
  // A closed chat can become the current one too.
  expect(await ask("chat:switch-chat", project, "b")).toBe(true);
  expect(await ask("chat:get-current-chat-id", project)).toBe("b");
  expect(await ask("chat:search-chats", project, "REN")).toMatchObject([{ id: "a", title: "Renamed" }]);
  // Switching to "b" has moved it to the top, so the order is now b, a, c. Offset 1 with limit 1
  // gives "a", and "c" is still to come.
  expect(await ask("chat:get-chat-page", project, { offset: 1, limit: 1 })).toMatchObject({
    chats: [{ id: "a" }],
    total: 3,
    hasMore: true,
  });
});

it("gives a new chat the mode that its window shows, whatever was chosen elsewhere meanwhile", async () => {
  const modeOf = async (id: string) => (await ask("chat:loadPermissions", project, id)).permissionMode;
  // "renamed" is announced before it's created. The mode given at its creation must still take
  // effect.
  (await chats.of(here())).expect("renamed");
  for (const id of ["shown", "renamed"]) await ask("chat:create-chat", project, "Chat", id, 1);
  await ask("chat:create-chat", project, "Chat", "unseen");
  // 9 is no valid mode, so the chat gets the one chosen last, 4, just like "unseen", which names
  // no mode.
  await ask("chat:create-chat", project, "Chat", "odd", 9 as never);
  // Creating a chat that exists leaves its mode as it is.
  await ask("chat:create-chat", project, "Chat", "shown", 4);
  start();
  expect(await Promise.all(["shown", "renamed", "unseen", "odd"].map(modeOf))).toEqual([1, 1, 4, 4]);
});

it("finds chats without the index, also one whose record is gone", async () => {
  await ask("chat:create-chat", project, "Kept", "a");
  await say("b");
  const folder = join(project, ".vantre", "chats");
  // Of "b", only the history is left. That's enough to find the chat, under the title "Chat".
  await Promise.all([rm(join(folder, "index.jsonl")), rm(join(folder, "chat-b", "chat.json"))]);
  // A folder that holds nothing but media doesn't count as a chat.
  await mkdir(join(folder, "chat-draft", "media"), { recursive: true });
  start();
  // "../a" would lead out of the chats' folder. It's left out of the answer like an unknown id,
  // without an error.
  expect(await ask("chat:get-chats-by-ids", project, ["a", "b", "draft", "../a"])).toMatchObject([
    { id: "a", title: "Kept" },
    { id: "b", title: "Chat" },
  ]);
  // The folder vanishes behind the back of the index, which must then drop its entry.
  await rm(join(folder, "chat-a"), { recursive: true });
  expect(await ask("chat:reconcile-index", project)).toEqual({ added: 0, removed: 1 });
  expect(await ids("chat:get-all-chats")).toEqual(["b"]);
});

it("keeps a chat that is being made while the list is compared with the folders", async () => {
  await ask("chat:ensure-repo", project);
  // Each creation runs beside a comparison. One that read the folders too early could take a new
  // chat's entry for a leftover and remove it, and fewer than 20 chats would remain.
  const made = Array.from({ length: 20 }, (_, number) =>
    Promise.all([
      ask("chat:create-chat", project, "Digest", `run-${number}`, 4),
      ask("chat:reconcile-index", project),
    ]),
  );
  await Promise.all(made);
  expect(await ids("chat:get-all-chats")).toHaveLength(20);
});

it("deletes a chat with all that belongs to it", async () => {
  await say("a");
  await ask("chat:rename-chat", project, "a", "Secret");
  // This plan is stored under a longer key that begins with the chat's id. It has to go with the
  // chat.
  await ask("chat:save-approved-plan", project, "a__test_plan", { testPlan: {}, metadata: null });
  await ask("chat:delete-chat", project, "a");
  // The file's text is checked, because a list without the chat wouldn't prove that its title is
  // gone from the disk.
  expect(await readFile(join(project, ".vantre/chats/index.jsonl"), "utf8")).not.toContain("Secret");
  expect(await ask("chat:get-approved-plan", project, "a__test_plan")).toBeNull();
  expect(await chats.history(here(), "a")).toEqual({ messages: [], activeBranchPath: [], revision: 0 });
  // A window stores the end of the chat's run late.
  await ask("chat:save-workflow-state", project, "a", "u1", { runId: "r" } as never);
  start();
  expect(await ids("chat:get-all-chats")).toEqual([]);
  // The folder may disappear some time after the answer, so this waits until only the index files
  // are left.
  await vi.waitFor(async () =>
    expect(
      (await readdir(join(project, ".vantre", "chats"))).filter((name) => !name.includes("index")),
    ).toEqual([]),
  );
});

it("forgets a closed chat only if it has never had a message, and if it's asked to", async () => {
  for (const id of ["draft", "empty", "sent"]) await ask("chat:create-chat", project, "Chat", id);
  const { media } = chats.folder(here(), "draft");
  await mkdir(media);
  await writeFile(join(media, "x.png"), "x");
  await say("sent");
  // After this, "sent" is as empty as the others. But it has had a message, so it must be kept.
  await ask("chat:clear-chat-history", project, "sent");
  // Without `true` at the end, closing doesn't forget the chat, although it never had a message.
  expect(await ask("chat:close-chat", project, "empty")).toBe(true);
  for (const id of ["draft", "sent"]) expect(await ask("chat:close-chat", project, id, true)).toBe(true);
  expect((await ids("chat:get-all-chats")).sort()).toEqual(["empty", "sent"]);
  // The attachment stays, since the closed tab can be opened again.
  expect(await readdir(media)).toEqual(["x.png"]);
});

it("keeps the files of a closed, unsent chat for a week", async () => {
  const places = ["new", "old"].map((id) => join(project, ".vantre/chats", `chat-${id}`, "media"));
  for (const place of places) await mkdir(place, { recursive: true });
  // Dates the folder back to 1970, far beyond the week. The other one has just been made.
  await utimes(places[1], 0, 0);
  await ask("chat:get-all-chats", project);
  // Listing the chats sets off the cleanup, but the answer may come before it's done.
  await expect.poll(() => readdir(join(project, ".vantre/chats"))).toEqual(["chat-new"]);
});

it("lets nothing that is written late bring a deleted chat back, but a backup does", async () => {
  await say("a");
  // The history must be on the disk before it's read as the backup.
  await chats.flush(here(), "a");
  const { path } = chats.folder(here(), "a");
  const backup = await readFile(join(path, "history.jsonl"));
  await chats.remove(here(), "a");
  await expect(say("a", message("u2", null))).rejects.toThrow("This chat was deleted.");
  // Comparing with the disk must not make the records forget that the chat was deleted.
  await chats.settle(here());
  const records = await chats.of(here());
  expect(() => records.expect("a")).toThrow("This chat was deleted.");
  expect(await chats.change(here(), "a", () => ({ title: "Late" }))).toBeNull();
  start();
  expect(await ids("chat:get-all-chats")).toEqual([]);

  // A history that is put back into its folder counts as a restored chat. The message below would
  // be rejected if the chat still counted as deleted.
  await mkdir(path, { recursive: true });
  await writeFile(join(path, "history.jsonl"), backup);
  await chats.settle(here());
  expect(await ids("chat:get-all-chats")).toEqual(["a"]);
  await say("a", message("u2", null));
});

it("deletes a chat that can't be read, but only when it's asked to", async () => {
  await say("a");
  await writeFile(join(project, ".vantre/chats/chat-a/history.jsonl"), "rubbish");
  start();
  await expect(ask("chat:get-conversation-history", project, "a")).rejects.toThrow("damaged");
  // `true` asks to forget a chat that never had a message. A damaged history can't show that, so
  // the chat stays until it's deleted explicitly.
  await ask("chat:close-chat", project, "a", true);
  expect(await ids("chat:get-all-chats")).toEqual(["a"]);
  await ask("chat:delete-chat", project, "a");
  expect(await ids("chat:get-all-chats")).toEqual([]);
});

it("copies a chat so that the copy lives on without it", async () => {
  await ask("chat:create-chat", project, "Old", "a");
  await ask("chat:grantPermission", project, "a", "bash", "rm");
  const { toolOutput, media } = chats.folder(here(), "a");
  await Promise.all([mkdir(toolOutput), mkdir(media)]);
  await Promise.all([writeFile(join(toolOutput, "long.txt"), "long"), writeFile(join(media, "x.png"), "x")]);
  // The message holds a full path into the old chat's folder. The copy's message must point to its
  // own file, or the output would be lost when "a" is deleted.
  const outputFile = join(toolOutput, "long.txt");
  await say("a", {
    ...message("u1", null),
    messageData: { outputFile } as unknown as ChatMessage["messageData"],
  });
  const copy = (await ask("chat:fork-chat", project, "a", "New")) ?? "";
  await ask("chat:delete-chat", project, "a");
  start();

  const [{ messageData }] = (await chats.history(here(), copy)).messages;
  expect(await readFile((messageData as unknown as { outputFile: string }).outputFile, "utf8")).toBe("long");
  expect(await readFile(join(chats.folder(here(), copy).media, "x.png"), "utf8")).toBe("x");
  expect(await chats.record(here(), copy)).toMatchObject({ title: "New", permissionMode: 4 });
  // The permission to run "rm" was given to the old chat and isn't copied.
  expect((await chats.record(here(), copy))?.allowedCommands).toBeUndefined();
  expect(await ask("chat:fork-chat", project, "gone", "New")).toBeNull();
});

it("starts chats in the mode chosen last, and keeps each chat's own", async () => {
  lastChosenMode = 1;
  // The chat doesn't exist yet, so the answer says so and shows the mode that a new chat would
  // get.
  expect(await ask("chat:loadPermissions", project, "a")).toMatchObject({
    permissionMode: 1,
    fileEditingAllowed: false,
    chatRecordMissing: true,
    newChatPermissionMode: 1,
  });
  // Choosing a mode doesn't create the chat.
  expect(await ask("chat:updatePermissionMode", project, "a", 3)).toBe(false);
  await ask("chat:create-chat", project, "Chat", "a");
  const changes: ChatChange[] = [];
  // Listening begins after the creation, so just the change to mode 3 is reported. The refused
  // mode 9 causes no report.
  chats.onChange((change) => changes.push(change));
  expect(await ask("chat:updatePermissionMode", project, "a", 3)).toBe(true);
  expect(await ask("chat:updatePermissionMode", project, "a", 9 as PermissionMode)).toBe(false);
  expect(changes).toMatchObject([{ chatId: "a", permissionMode: 3, by: page }]);
  // The grants are made at the same time, one of them twice. None may get lost, and "npm test" is
  // stored once.
  await Promise.all(["npm test", "ls", "npm test"].map((one) => chats.grant(here(), "a", "bash", one)));
  // Grants for directories are kept in `grants`, apart from `allowedCommands`.
  await chats.grant(here(), "a", "directory", "/tmp");
  await ask("chat:removePermission", project, "a", "bash", "ls");
  start();
  expect(await ask("chat:loadPermissions", project, "a")).toMatchObject({
    permissionMode: 3,
    fileEditingAllowed: true,
  });
  expect(await chats.record(here(), "a")).toMatchObject({
    allowedCommands: ["npm test"],
    grants: [{ kind: "directory", value: "/tmp" }],
  });
});

it("keeps side records apart, and lists no chat for them", async () => {
  await ask("chat:save-branch-selections", project, "a", { u1: "a1" });
  await ask("chat:save-workflow-state", project, "a", "u1", { runId: "r" } as never);
  await ask("chat:save-ui-state", project, "a", { x: 1 });
  // A new state is merged into the stored one, so `x` survives.
  await ask("chat:save-ui-state", project, "a", { y: 2 });
  await ask("chat:save-tab-state", project, { tabs: [] }, "studio");
  start();
  expect(await ask("chat:get-branch-selections", project, "a")).toEqual({ u1: "a1" });
  expect(await ask("chat:get-workflow-state", project, "a", "u1")).toEqual({ runId: "r" });
  expect(await ask("chat:get-workflow-state", project, "a", "u2")).toBeNull();
  // Together with "u1", these are eleven workflow states. That's more than are kept, so the
  // oldest, "u1", is dropped.
  for (let number = 2; number <= 11; number++)
    await ask("chat:save-workflow-state", project, "a", `u${number}`, { runId: `r${number}` } as never);
  // Storing null removes a state. "u1" doesn't come back in its place.
  await ask("chat:save-workflow-state", project, "a", "u11", null);
  expect(await ask("chat:get-workflow-state", project, "a", "u1")).toBeNull();
  expect(await ask("chat:get-workflow-state", project, "a", "u10")).toEqual({ runId: "r10" });
  expect(await ask("chat:get-workflow-state", project, "a", "u11")).toBeNull();
  expect(await ask("chat:get-ui-state", project, "a")).toEqual({ x: 1, y: 2 });
  expect(await ask("chat:get-tab-state", project, "code")).toBeNull();
  expect(await ask("chat:get-tab-state", project, "studio")).toEqual({ tabs: [] });
  expect(await ask("chat:get-selected-paths", project, "b")).toEqual([]);
  expect(await ask("chat:get-model-config", project, "b")).toBeNull();
  // Side records alone, without a message or a creation, don't make "a" a chat.
  expect(await ids("chat:get-all-chats")).toEqual([]);
});

it("writes nothing outside a chat's folder, and doesn't make a project that is gone", async () => {
  for (const chatId of ["../../../x", "", "a/b"])
    await expect(ask("chat:save-selected-paths", project, chatId, [])).rejects.toThrow("can't name a chat");
  // Here the chat's id is fine, but the file's name would climb out of its folder and hit the
  // history.
  await expect(ask("chat:save-chat-file", project, "a", "../history.jsonl", "x")).rejects.toThrow();
  await expect(ask("chat:ensure-repo", join(project, "gone"))).rejects.toThrow("is gone");
  await expect(ask("chat:create-chat", join(project, "gone"), "Chat", "a")).rejects.toThrow("is gone");
  // Every call was refused before it made a folder, so the project is still empty.
  expect(await readdir(project)).toEqual([]);
});

it("makes no chat by clearing or flushing one that isn't there, and counts on after clearing", async () => {
  await ask("chat:clear-chat-history", project, "a");
  await ask("chat:flush-messages", project, "a");
  expect(await readdir(project)).toEqual([]);
  await say("a");
  await ask("chat:clear-chat-history", project, "a");
  // The message counted as revision 1 and clearing as 2. Clearing doesn't set the count back to 0.
  expect(await chats.history(here(), "a")).toEqual({ messages: [], activeBranchPath: [], revision: 2 });
});

it("moves a chat while its window still writes, and leaves nothing of it behind", async () => {
  const other = join(project, "other");
  await mkdir(other);
  await say("a");
  // The seals of the old place and the new one, in this order.
  const seals = () => [here(), projectIn(other)].map((place) => chats.seal(place));
  const recordIn = (place: Project) => join(chats.folder(place, "a").path, "records", "sealed.json");
  await chats.sideRecords.write(recordIn(here()), { plan: 1 }, seals()[0]);
  let written = 0;
  // Both requests keep naming the old project, as a window does that hasn't noticed the move.
  // `written` numbers the writes, so the last one can be recognized.
  const write = () =>
    Promise.all([
      ask("chat:save-ui-state", project, "a", { written: ++written }),
      ask("chat:close-chat", project, "a"),
    ]);
  await write();
  let isOver = false;
  // `finally` also ends the loop below when the move fails. The error then appears at
  // `Promise.all`.
  const moving = chats.move(["a"], here(), projectIn(other)).finally(() => {
    isOver = true;
  });
  while (!isOver) await write();
  await Promise.all([moving, write()]);
  // The last write came after the move and still named the old project. It must have reached the
  // new place.
  expect(await ask("chat:get-ui-state", other, "a")).toEqual({ written });
  // The record was sealed for the old project. `isOwn` under the new project's seal shows that
  // moving has sealed it anew.
  const sealed = await chats.sideRecords.readSealed(recordIn(projectIn(other)), seals()[1]);
  expect(sealed).toEqual({ value: { plan: 1 }, isOwn: true });
  // A late write must not create the old folder again.
  expect(await readdir(chats.projectFolder(here()))).not.toContain("chat-a");
});

it("copies and moves a chat while one of its files is being written, and all of the others", async () => {
  const other = join(project, "other");
  await mkdir(other);
  await say("a");
  const records = join(chats.folder(here(), "a").path, "records");
  await mkdir(records, { recursive: true });
  // A half-written temporary file, which must not be copied. "z.json" has to arrive nevertheless,
  // so leaving one file out mustn't end the copying.
  await writeFile(join(records, ".vantre-1.tmp"), "{");
  await writeFile(join(records, "z.json"), "{}");
  const fork = await chats.fork(here(), "a", "Copy");
  expect(await readdir(join(chats.folder(here(), fork?.id ?? "").path, "records"))).toEqual(["z.json"]);
  await chats.move(["a"], here(), projectIn(other));
  expect(await readdir(join(chats.folder(projectIn(other), "a").path, "records"))).toEqual(["z.json"]);
});

it("keeps what belongs to a chat that couldn't be moved", async () => {
  const other = join(project, "other");
  await mkdir(other);
  await say("a");
  const deleted: string[] = [];
  // Collects removals that aren't part of a move, since those mean that a chat was deleted.
  chats.onChange(({ chatId, isRemoved, isMoved }) => isRemoved && !isMoved && deleted.push(chatId));
  // "missing" makes the whole move fail. "a" must then still be in its old place, with its
  // message.
  await expect(chats.move(["a", "missing"], here(), projectIn(other))).rejects.toThrow("missing");
  expect(deleted).toEqual([]);
  expect((await chats.history(here(), "a")).messages).toHaveLength(1);
});
