// @vitest-environment happy-dom
import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { AcceptedMap, FileDiff, MessageDiffState, ReviewSnapshotEntry } from "../contract";
import { createBridge } from "../window/bridge";
import { runAgent } from "./support/agentRun";
import { createHostTransport } from "./support/hostTransport";
import type { ScriptedProvider } from "./support/provider";
import { connectClient, type SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

// The window's edits and the host's files, as they are: what is on the disk afterwards is what counts.

let testbed: Testbed;
/**
 * These are copied out of the testbed once, in beforeAll. The restart in the last test doesn't
 * refresh them, so that test goes through testbed.client afterwards.
 */
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;
/**
 * Only the type is named here, since the module itself is loaded in beforeAll once `window` has
 * its bridge. A static import would be evaluated before that hook runs.
 */
let edits: typeof import("../window/edits");

beforeAll(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
  const facts = { isDictationWindow: false, isExecutorWindow: false };
  Object.assign(window, createBridge(createHostTransport(client), facts));
  edits = await import("../window/edits");
  const { chatStore } = await import("../window/chat");
  chatStore.setState({ currentPath: project.path });
});
afterAll(() => testbed.close());

const at = (name: string) => join(project.path, name);
const bytes = (name: string) => readFile(at(name));
const why = { what: "Change it", why: "Asked" };

/**
 * Each text has the lines two and three next to each other, so one search block fits all four.
 * They differ in what a rewrite can easily lose: \r\n line ends, a byte order mark, a missing last
 * newline. In indented.py the replacement puts indented lines under a new `if`.
 */
const files = {
  "crlf.txt": "one\r\ntwo\r\nthree\r\n",
  "bom.txt": "\uFEFFone\ntwo\nthree\n",
  "open-end.txt": "one\ntwo\nthree",
  "indented.py": "x = 1\ntwo\nthree\n",
};

it("accepts and takes back the edits that a reply wrote as text, to the byte", async () => {
  const store = edits.fileStateStore.getState();
  const message = { chatId: "text-edits", messageId: "reply" };
  for (const [name, text] of Object.entries(files)) await writeFile(at(name), text);
  for (const name of Object.keys(files)) {
    // The block uses bare \n for each file. For crlf.txt the merge still has to find
    // `two\r\nthree`, and the accepted text has to have \r\n on the added line as well.
    const textToMerge = "<<<<<<< SEARCH\ntwo\nthree\n=======\nif x:\n    two\n    three\n>>>>>>> REPLACE";
    await store.mergeFileDiff({ ...message, filepath: name }, { textToMerge }, { projectPath: project.path });
  }
  await store.applyMessageAction({ type: "accept" }, message.chatId, message.messageId);
  expect(await readFile(at("crlf.txt"), "utf8")).toBe("one\r\nif x:\r\n    two\r\n    three\r\n");
  expect(await readFile(at("open-end.txt"), "utf8")).toBe("one\nif x:\n    two\n    three");

  // The user overwrites one file between the accept and the undo. Undo must leave that file as it
  // is and still bring the other three back.
  await writeFile(at("bom.txt"), "mine\n");
  await store.applyMessageAction({ type: "undo" }, message.chatId, message.messageId);
  const { "bom.txt": _, ...untouched } = files;
  for (const [name, text] of Object.entries(untouched))
    expect([name, await bytes(name)]).toEqual([name, Buffer.from(text)]);
  expect(await readFile(at("bom.txt"), "utf8")).toBe("mine\n");
});

// The rows take two ways into the store: without a toolCallId a search block is merged, with one
// the before and after lines are set directly. The id is also part of the chat id, so the rows
// don't see each other's stored edits.
it.each([
  ["a reply's text", undefined],
  ["a tool", "call-1"],
])("keeps a decision on the edit of %s when the window closes with it", async (_who, toolCallId) => {
  const store = edits.fileStateStore.getState();
  const chatId = `closing-${toolCallId}`;
  const diffId = { chatId, messageId: "reply", filepath: at("closing.txt"), toolCallId };
  await writeFile(at("closing.txt"), "one\n");
  if (toolCallId)
    await store.setToolCallDiff(diffId, { changed: { line: 1, before: "one\n", after: "1\n" } });
  else {
    const textToMerge = "<<<<<<< SEARCH\none\n=======\n1\n>>>>>>> REPLACE";
    await store.mergeFileDiff(diffId, { textToMerge }, { projectPath: project.path });
  }
  const stored = () => client.request("chat:get-chat-file-diffs", project.path, chatId);
  await vi.waitFor(async () =>
    expect(await stored()).toMatchObject({ reply: { fileDiffs: [{ status: "done" }] } }),
  );

  const { request } = client;
  let isClosed = false;
  // Plays a window that closes right after sending fcs:writeDecided. That request still goes out,
  // because the flag is tested before it is set; each later one gets a promise that never settles.
  // If the decision were saved by a second request after the file was written, it would be lost
  // here.
  client.request = (channel, ...args) => {
    if (isClosed) return new Promise(() => {});
    isClosed = channel === "fcs:writeDecided";
    return request(channel, ...args);
  };
  void store.applyMessageAction({ type: "accept" }, chatId, "reply");
  await vi.waitFor(() => expect(isClosed).toBe(true));
  // `stored` goes through client.request too, so the real one has to be back before it can answer.
  client.request = request;
  await vi.waitFor(async () =>
    expect(await stored()).toMatchObject({
      reply: { fileDiffs: [{ currState: { 0: true } }], _actionStack: [{ returnState: {} }] },
    }),
  );
  expect(await readFile(at("closing.txt"), "utf8")).toBe("1\n");
});

it("reviews what an agent changed: part of a file, a whole file, everything, and back again", async () => {
  for (const [name, text] of Object.entries(files)) await writeFile(at(name), text);
  const edit = (file: string, old_string: string, new_string: string) =>
    provider.next({ call: "Edit", input: { file_path: file, old_string, new_string, ...why } });
  for (const name of Object.keys(files)) provider.next({ call: "Read", input: { file_path: name } });
  // Two separate edits of one file, with the untouched line two between them, give changes 0 and 1
  // that can be decided separately.
  edit("crlf.txt", "one", "1");
  edit("crlf.txt", "three", "3");
  edit("indented.py", "two\nthree\n", "if x:\n    two\n    three\n");
  edit("open-end.txt", "three", "3");
  edit("bom.txt", "three", "3");
  provider.next({ call: "Write", input: { file_path: "made.txt", content: "made\n", ...why } });
  provider.next("Done.");
  const chatId = "agent-edits";
  await (await runAgent(client, "Edit", { projectDir: project.path, chatId })).end();

  const review = await import("../window/edits/review/reviewChangesStore");
  const { acceptAll, acceptFile, decideChange, revertAll, revertFile, undoFile, undoLastAction } =
    await import("../window/edits/review/decide");
  const load = () => review.loadReview(chatId);
  const entries = () => review.reviewOf(chatId).entries;
  const entryOf = (name: string) => entries().find(({ filePath }) => filePath === at(name));
  await load();
  const paths = entries().map(({ filePath }) => filePath);
  expect(paths.toSorted()).toEqual(
    ["bom.txt", "crlf.txt", "indented.py", "made.txt", "open-end.txt"].map(at),
  );
  // The agent's result as bytes, made.txt included. The undos below are measured against it.
  const after = Object.fromEntries(
    await Promise.all(paths.map(async (path) => [path, await readFile(path)])),
  );

  // One of two edits of a file is rejected, the other stays.
  const crlf = entryOf("crlf.txt") as ReviewSnapshotEntry;
  expect(crlf.baselineContent).toBe(files["crlf.txt"]);
  // Change 0, one to 1, is turned down and change 1, three to 3, isn't mentioned, so the lines go
  // from 1, two, 3 to one, two, 3.
  await decideChange(chatId, crlf, { 0: false });
  expect(await readFile(at("crlf.txt"), "utf8")).toBe("one\r\ntwo\r\n3\r\n");
  await acceptFile(chatId, at("crlf.txt"));
  expect(await readFile(at("crlf.txt"), "utf8")).toBe("one\r\ntwo\r\n3\r\n");
  // One undoFile brings back the agent's whole text, the 1 from the rejected change included.
  await undoFile(chatId, at("crlf.txt"));
  expect(await bytes("crlf.txt")).toEqual(after[at("crlf.txt")]);

  // Rejecting the only change of a file brings its indentation back too.
  await revertFile(chatId, at("indented.py"));
  expect(await bytes("indented.py")).toEqual(Buffer.from(files["indented.py"]));
  await undoLastAction(chatId);
  expect(await bytes("indented.py")).toEqual(after[at("indented.py")]);
  await load();

  await revertAll(chatId);
  for (const [name, text] of Object.entries(files))
    expect([name, await bytes(name)]).toEqual([name, Buffer.from(text)]);
  expect(existsSync(at("made.txt"))).toBe(false);
  // A window that knows nothing of the revert can undo it too.
  review.forgetReview(chatId);
  await undoLastAction(chatId);
  for (const [path, content] of Object.entries(after))
    expect([path, await readFile(path)]).toEqual([path, content]);

  // What the user writes meanwhile is left alone, and the action can be tried again.
  await load();
  await acceptAll(chatId);
  const finished = () => entries().filter(({ completed }) => completed).length;
  expect(finished()).toBe(5);
  review.forgetReview(chatId);
  await load();
  await undoFile(chatId, at("bom.txt"));
  expect([finished(), entryOf("bom.txt")?.decisions]).toEqual([4, {}]);
  // The user's text now stands where the agent's was. The undo must not write over it, and after a
  // fresh load the file is no longer listed.
  await writeFile(at("made.txt"), "mine\n");
  await undoFile(chatId, at("made.txt"));
  expect(await readFile(at("made.txt"), "utf8")).toBe("mine\n");
  await load();
  expect(entryOf("made.txt")).toBeUndefined();
});

it("shows a decision of another window, which then decides on the rest", async () => {
  const diffId = { chatId: "two-windows", messageId: "reply", filepath: "shared.txt" };
  await writeFile(at("shared.txt"), "one\ntwo\nthree\n");
  // pair("one") turns one into ONE. Joined with pair("three") it gives change 0 on the first line
  // and change 1 on the third, one for each window to decide.
  const pair = (line: string) => `<<<<<<< SEARCH\n${line}\n=======\n${line.toUpperCase()}\n>>>>>>> REPLACE\n`;
  const textToMerge = pair("one") + pair("three");
  await edits.fileStateStore.getState().mergeFileDiff(diffId, { textToMerge }, { projectPath: project.path });

  const first = window.hostAPI;
  const second = await connectClient(testbed.vantre.address);
  // Both windows run in this one process. With the module cache emptied, the imports below give a
  // second set of stores; otherwise they would return the first window's, and the test would
  // compare a store with itself.
  vi.resetModules();
  (await import("../window/chat/testing/standAlone")).standAlone();
  const facts = { isDictationWindow: false, isExecutorWindow: false };
  Object.assign(window, createBridge(createHostTransport(second), facts));
  const others = (await import("../window/edits")).fileStateStore;
  (await import("../window/chat")).chatStore.setState({ currentPath: project.path });
  const decisions = () =>
    others.getState().getDiffStateByMessage(diffId.chatId, diffId.messageId)?.fileDiffs[0].currState;
  const { hostAPI } = window;
  others.getState().onSetActiveSession(diffId.chatId);
  await vi.waitFor(() => expect(decisions()).toEqual({}));

  const decide = (store: typeof others, diffInteractiveIndex: number) =>
    store
      .getState()
      .applyDiffChunkAction({ type: "accept", filename: "shared.txt", diffInteractiveIndex }, diffId);
  // Both sets of stores share one global `window`, so the API of whichever window acts next is put
  // there first.
  Object.assign(window, { hostAPI: first });
  await decide(edits.fileStateStore, 0);
  await vi.waitFor(() => expect(decisions()).toEqual({ 0: true }));
  Object.assign(window, { hostAPI });
  // The second decision has to add to the first. If it were worked out from the untouched text,
  // ONE would turn back into one.
  await decide(others, 1);
  expect(decisions()).toEqual({ 0: true, 1: true });
  expect(await readFile(at("shared.txt"), "utf8")).toBe("ONE\ntwo\nTHREE\n");
  Object.assign(window, { hostAPI: first });
  second.close();
});

it("knows after a kill in the middle of Accept All which files were accepted", async () => {
  const [chatId, messageId, accepted] = ["killed", "reply", { 0: true }];
  const all = Array.from({ length: 150 }, (_, file) => at(`accepted-${file}.txt`));
  await Promise.all(all.map((path) => writeFile(path, "old\n")));
  const editOf = (filepath: string, currState: AcceptedMap): FileDiff => ({
    diffId: { chatId, messageId, filepath },
    fileEditDescription: "",
    rawSearchReplaceText: "",
    status: "done",
    currState,
  });
  await client.request("chat:save-chat-file-diffs", project.path, chatId, {
    [messageId]: { fileDiffs: all.map((path) => editOf(path, {})), _actionStack: [] },
  });
  const files = all.map((filePath) => ({
    filePath,
    write: { before: "old\n", content: "new\n" },
    isOfTool: false,
    edits: [editOf(filePath, accepted)],
    known: [{}],
  }));
  // Not awaited, since the host is to die while it works on this. The empty catch takes the
  // rejection that a broken connection may bring.
  client
    .request("fcs:writeDecided", { project: project.path, chatId, messageId, _actionStack: [], files })
    .catch(() => {});
  // Looks every millisecond for the new text in one of the 150 files, to kill the host soon after.
  // How many are done by then can differ between runs; the last check holds for any number.
  await vi.waitFor(async () => expect(await readFile(all[20], "utf8")).toBe("new\n"), { interval: 1 });
  await testbed.restart("SIGKILL");

  const stored = await testbed.client.request("chat:get-chat-file-diffs", project.path, chatId);
  const { fileDiffs } = (stored as Record<string, MessageDiffState>)[messageId];
  const texts = await Promise.all(all.map((path) => readFile(path, "utf8")));
  // Text and decision must agree for each file: one with `new` on the disk has to be stored as
  // accepted, one with `old` as undecided. Comparing the arrays relies on fileDiffs keeping the
  // order of `all`.
  expect(fileDiffs.map(({ currState }) => (currState?.[0] ? "new\n" : "old\n"))).toEqual(texts);
});
