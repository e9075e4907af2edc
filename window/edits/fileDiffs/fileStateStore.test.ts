// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from "vitest";
import type { DecidedFiles, FileDiffChanges, MessageDiffState } from "../../../contract";
import { mergeFileDiffs } from "../../../contract/mergeFileDiffs";
import { createBridge } from "../../bridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { useNotificationQueueStore } from "../../notices";
import { mergeFailureReasons } from "../rows/fileEditOutcomes";
import { SearchReplaceEngine } from "../searchReplace/SearchReplaceEngine";
import { fileStateStore } from "./fileStateStore";
import { EDIT_DESCRIPTION_PLACEHOLDER, type FileDiffId } from "./types";

let host: FakeTransport;
/** the files of the project /app */
let disk: Record<string, string | null>;
/**
 * What the fake host has saved as the chat's edits, by message id. Loads return this very object.
 */
let stored: unknown;

const store = () => fileStateStore.getState();
/**
 * Without a call id the key is left out altogether, which makes this the id of an edit in a
 * reply's text.
 */
const edit = (filepath: string, messageId = "m1", toolCallId?: string): FileDiffId => ({
  chatId: "chat",
  messageId,
  filepath,
  ...(toolCallId && { toolCallId }),
});
const pair = (search: string, replace: string) =>
  `<<<<<<< SEARCH\n${search}\n=======\n${replace}\n>>>>>>> REPLACE`;
const merge = (diffId: FileDiffId, textToMerge: string, selectedPaths: string[] = []) =>
  store().mergeFileDiff(diffId, { textToMerge }, { projectPath: "/app", selectedPaths });
/**
 * Records a tool's edit and waits for its comparison, which can arrive after `setToolCallDiff` has
 * resolved. It looks at the message's last edit, so it fits only edits that are added anew.
 */
const tool = async (diffId: FileDiffId, before: string, after: string) => {
  await store().setToolCallDiff(diffId, { changed: { line: 1, before, after } });
  await vi.waitFor(() => expect(diffsOf(diffId.messageId).at(-1)?.status).toBe("done"));
};
const diffsOf = (messageId: string) => store().getDiffStateByMessage("chat", messageId)?.fileDiffs ?? [];
const notices = () =>
  useNotificationQueueStore
    .getState()
    .getTransientErrors()
    .map(({ message }) => message);

beforeEach(() => {
  disk = { "/app/a.ts": "one\ntwo\nthree\n" };
  stored = {};
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  host.answer("chat:staysInProject", () => true);
  // A path that isn't on the disk reads as null, while the content "unreadable" stands for a file
  // whose read throws.
  host.answer("read-file-content", (path: string) => {
    if (disk[path] === "unreadable") throw new Error("EACCES: permission denied");
    return disk[path] ?? null;
  });
  // Puts the content on the disk as it comes, so null marks a file as gone. An entry without
  // `write` leaves its file alone.
  host.answer("fcs:writeDecided", ({ files }: DecidedFiles) =>
    files.map(({ filePath, write }) => {
      if (write) disk[filePath] = write.content;
      return null;
    }),
  );
  host.answer("chat:get-chat-file-diffs", () => stored);
  // Merges the changes into the saved edits. The clone cuts the link to the window's objects,
  // which are changed in place; otherwise a decision would show up in `stored` without having been
  // saved.
  host.answer("chat:save-chat-file-diffs", (_project: string, _chat: string, changes: FileDiffChanges) => {
    stored = mergeFileDiffs(stored as Record<string, MessageDiffState>, structuredClone(changes));
    return true;
  });
  chatStore.setState({ currentPath: "/app" });
  fileStateStore.setState(fileStateStore.getInitialState(), true);
  // The map is filled in place, so the initial state still holds the edits of the test before.
  // Resetting the state alone wouldn't remove them.
  store()._chatToDiffMap.clear();
  useNotificationQueueStore.setState({ _transientErrors: [] });
});

test("a block is merged without touching its file, then accepted, taken back and undone", async () => {
  await store().streamNewFileDiff(edit("a.ts"), { editDescription: "Change two" });
  await merge(edit("a.ts"), pair("two", "2"));
  // A single edit with its description shows that the merge went on with the streamed edit instead
  // of adding a second one.
  expect(diffsOf("m1")).toMatchObject([
    { status: "done", isNewFile: false, fileEditDescription: "Change two" },
  ]);
  expect(disk["/app/a.ts"]).toBe("one\ntwo\nthree\n");

  await store().applyFileAction({ type: "accept", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe("one\n2\nthree\n");
  await store().applyFileAction({ type: "undo", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe("one\ntwo\nthree\n");
  // The last action is the undo, not the acceptance. Taking it back makes the edit accepted again,
  // with "2" in the file, and leaves only the acceptance on the stack.
  await store().undoLastAction("chat", "m1");
  expect([disk["/app/a.ts"], diffsOf("m1")[0].currState]).toEqual(["one\n2\nthree\n", { 0: true }]);
  expect(stored).toMatchObject({ m1: { _actionStack: [{ actionToUndo: { action: { type: "accept" } } }] } });
});

test("a file that a block makes comes with its acceptance and goes with its undo", async () => {
  // An empty search part for a path that reads as null makes a new file.
  await merge(edit("src/new.ts"), "<<<<<<< SEARCH\n=======\nnew\n>>>>>>> REPLACE");
  expect(diffsOf("m1")[0].isNewFile).toBe(true);
  await store().applyMessageAction({ type: "accept" }, "chat", "m1");
  expect(disk["/app/src/new.ts"]).toBe("new");
  await store().applyMessageAction({ type: "undo" }, "chat", "m1");
  expect(disk["/app/src/new.ts"]).toBeNull();
});

test("a file that can't be read now counts as neither new nor mergeable", async () => {
  // A read that throws must not be taken for a missing file, so `isNewFile` stays undefined
  // instead of becoming true.
  disk["/app/a.ts"] = "unreadable";
  await merge(edit("a.ts"), pair("two", "2"));
  expect(diffsOf("m1")).toMatchObject([{ status: "error", isNewFile: undefined }]);
  // U+FFFD is what decoding leaves for bytes that aren't valid UTF-8. The search text "caf" does
  // occur here, so it's the encoding that stops the merge.
  disk["/app/a.ts"] = "caf\uFFFD";
  await merge(edit("a.ts"), pair("caf", "tea"));
  expect(diffsOf("m1")[0].diffMergeResults?.searchReplaceErrors?.[0].errorDescription).toContain("UTF-8");
  expect(mergeFailureReasons(diffsOf("m1")[0])).toEqual([expect.stringContaining("UTF-8")]);
});

test("an edit keeps the path that was meant when the chat's edits are loaded during its merge", async () => {
  disk["/app/lib/util.ts"] = "x\n";
  // Storing another edit of the chat also stores this one, still under the path that the model gave.
  host.answer("chat:staysInProject", async () => {
    await store().streamNewFileDiff(edit("a.ts", "m2"), { editDescription: "" });
    stored = structuredClone(stored);
    return true;
  });
  // Loads the chat in the middle of the merge, when the host still has the edit as "util.ts". The
  // replacement serves one call only, so the call inside it reaches the real engine.
  vi.spyOn(SearchReplaceEngine, "applySearchReplace").mockImplementationOnce(async (request) => {
    store().onSetActiveSession("chat");
    await vi.waitFor(() => expect(store()._loadingChatIds.size).toBe(0));
    return SearchReplaceEngine.applySearchReplace(request);
  });
  store().setCurrentPath("/app");
  await merge(edit("util.ts"), pair("x", "y"), ["lib/util.ts"]);
  // The array has to match in length too: the loaded edit neither replaces the one with the
  // corrected path nor stands beside it.
  expect(diffsOf("m1")).toMatchObject([{ status: "done", diffId: { filepath: "/lib/util.ts" } }]);
});

test("a wrong path means the one file of the context that has its name", async () => {
  disk["/app/lib/util.ts"] = "x\n";
  // Only "lib/util.ts" shares the file name with "src/util.ts", so it is the one meant. The path
  // is kept with a leading separator but still counts from the project's folder.
  await merge(edit("src/util.ts"), pair("x", "y"), ["lib/util.ts", "a.ts"]);
  expect(diffsOf("m1")).toMatchObject([{ status: "done", diffId: { filepath: "/lib/util.ts" } }]);
  // When the reply ends, the block is merged again under the path that the model gave.
  await merge(edit("src/util.ts"), pair("x", "y"), ["lib/util.ts"]);
  // The second merge finds the edit by its `askedFilepath`, although `diffId.filepath` has changed
  // since.
  expect(diffsOf("m1")).toHaveLength(1);

  // Two files of the context are called "a.ts", so none is picked and the error lists both.
  await merge(edit("b/a.ts", "m2"), pair("x", "y"), ["lib/a.ts", "a.ts"]);
  expect(diffsOf("m2")[0]).toMatchObject({
    status: "error",
    diffMergeResults: {
      searchReplaceErrors: [{ errorDescription: expect.stringContaining("lib/a.ts, a.ts") }],
    },
  });
});

test("two blocks of a reply for one file both count", async () => {
  // Ids of this form don't count as tool calls, so the three merges share one edit for the file.
  // Repeating the first block must not drop the second or apply its own change twice.
  await merge(edit("a.ts", "m1", "legacy:1"), pair("one", "1"));
  await merge(edit("a.ts", "m1", "legacy:2"), pair("three", "3"));
  await merge(edit("a.ts", "m1", "legacy:1"), pair("one", "1"));
  await store().applyMessageAction({ type: "accept" }, "chat", "m1");
  expect([diffsOf("m1").length, disk["/app/a.ts"]]).toEqual([1, "1\ntwo\n3\n"]);
});

test("an edit makes those of other messages stale, a failed one doesn't", async () => {
  await merge(edit("a.ts", "m1"), pair("one", "1"));
  // The search text isn't in the file, so this merge fails and the edit of m1 stays.
  await merge(edit("a.ts", "m2"), pair("nowhere", "x"));
  expect([diffsOf("m1").length, diffsOf("m2")[0].status]).toEqual([1, "error"]);
  // This one succeeds and clears the file's edits from both other messages, the failed one
  // included. A message left without edits disappears from the map.
  await merge(edit("a.ts", "m3"), pair("two", "2"));
  expect([...(store().getDiffStatesByChat("chat")?.keys() ?? [])]).toEqual(["m3"]);
});

test("edits that tools made one after the other are decided each by itself and taken back together", async () => {
  const [first, second] = [edit("/app/a.ts", "m1", "call-1"), edit("/app/a.ts", "m1", "call-2")];
  await tool(first, "one\ntwo\n", "1\ntwo\n");
  await tool(second, "1\ntwo\n", "1\n2\n");
  // Tools write their files themselves and `setToolCallDiff` only records the change, so the test
  // sets the result of both calls by hand.
  disk["/app/a.ts"] = "1\n2\n";
  const reject = { type: "reject", filename: "/app/a.ts", diffInteractiveIndex: 0 } as const;
  // With a call id, the rejection concerns the second edit alone: "2" turns back into "two", while
  // "1" stays and the first edit remains undecided.
  await store().applyDiffChunkAction(reject, second);
  expect([disk["/app/a.ts"], diffsOf("m1").map(({ currState }) => currState)]).toEqual([
    "1\ntwo\n",
    [{}, { 0: false }],
  ]);

  const file = { filename: "/app/a.ts" };
  // Without a call id, the action covers both edits of the file. The undo also takes back the
  // first one, which nobody had decided on, and the acceptance below makes both again.
  await store().applyFileAction({ type: "undo", ...file }, edit("/app/a.ts"));
  expect(disk["/app/a.ts"]).toBe("one\ntwo\n");
  await store().applyFileAction({ type: "accept", ...file }, edit("/app/a.ts"));
  expect(disk["/app/a.ts"]).toBe("1\n2\n");
});

test("what somebody else wrote stays, and the decision isn't shown as made", async () => {
  await merge(edit("a.ts"), pair("two", "2"));
  // The line that the block wants to replace now reads "four", so the acceptance has nothing to
  // apply to and must not overwrite it.
  disk["/app/a.ts"] = "one\nfour\nthree\n";
  await store().applyFileAction({ type: "accept", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe("one\nfour\nthree\n");
  expect(diffsOf("m1")[0].currState).toEqual({});
  expect(notices()).toEqual(["Couldn't save change to a.ts: it has changed meanwhile."]);
  // Undoing after the failed acceptance must not bring back the old content either.
  await store().undoLastAction("chat", "m1");
  expect(disk["/app/a.ts"]).toContain("four");
});

test("a block is accepted and taken back beside what somebody else wrote in other lines", async () => {
  await merge(edit("a.ts"), pair("two", "2"));
  // The added line lies outside the change, so the block still fits.
  disk["/app/a.ts"] += "four\n";
  await store().applyFileAction({ type: "accept", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe("one\n2\nthree\nfour\n");
  disk["/app/a.ts"] = `zero\n${disk["/app/a.ts"]}`;
  await store().applyFileAction({ type: "undo", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe("zero\none\ntwo\nthree\nfour\n");
});

test.each([
  ["has added its lines already", "zero\none\ntwo\nmore\nthree\n"],
  ["has written bytes of another encoding", "one\ntwo\nthree\ncaf\uFFFD\n"],
])("a block leaves the file alone when somebody %s", async (_what, text) => {
  // The block only adds "more" after "two". In the first case that line is there already and must
  // not come twice; in the second, writing the decoded text back would destroy the original bytes.
  await merge(edit("a.ts"), pair("two", "two\nmore"));
  disk["/app/a.ts"] = text;
  await store().applyFileAction({ type: "accept", filename: "a.ts" }, edit("a.ts"));
  expect(disk["/app/a.ts"]).toBe(text);
});

test("a block that was stored unfinished has ended early, unless it still streams here", async () => {
  const reload = async () => {
    // Gives the load fresh objects, as a real host would; otherwise the loaded edits could be the
    // ones that the store already holds and changes.
    stored = structuredClone(stored);
    store().onSetActiveSession("chat");
    await vi.waitFor(() => expect(store()._loadingChatIds.size).toBe(0));
    return diffsOf("m1")[0].status;
  };
  await store().streamNewFileDiff(edit("a.ts"), { editDescription: "" });
  // The window still holds the edit as streaming, so the load leaves the stored status alone.
  expect(await reload()).toBe("streaming");
  // With no chat left open, the window forgets its edits. The next load finds none of its own
  // still streaming and ends the stored one.
  await store().ensureFileDiffSync(new Set(), "/app");
  expect(await reload()).toBe("early-exit");
});

test("actions on one message follow one another", async () => {
  // The text holds two blocks, which become the changes with index 0 and 1 of one edit.
  await merge(edit("a.ts"), pair("one", "1") + pair("three", "3"));
  const change = (diffInteractiveIndex: number) =>
    store().applyDiffChunkAction({ type: "accept", filename: "a.ts", diffInteractiveIndex }, edit("a.ts"));
  // All three start at once, but the undo waits for both acceptances and takes back only the
  // second. That leaves "1" in the file and "three" as it was.
  await Promise.all([change(0), change(1), store().undoLastAction("chat", "m1")]);
  expect([disk["/app/a.ts"], diffsOf("m1")[0].currState]).toEqual(["1\ntwo\nthree\n", { 0: true }]);
});

test("an edit that was stored with its whole file is still taken back", async () => {
  // An older form of the parts: they span the whole file, and a line that differs only in its
  // indentation is one part with `oldValue`. The undo has to restore "two" from there, besides
  // swapping "if x:" for "one".
  const diffPartsList = [
    { value: "zero\n", count: 1 },
    { value: "one\n", count: 1, removed: true },
    { value: "if x:\n", count: 1, added: true },
    { value: "  two\n", oldValue: "two\n", count: 1 },
  ];
  const diff = {
    diffId: edit("/app/a.ts", "old", "call"),
    status: "done",
    diffMergeResults: { diffPartsList },
  };
  // The stored message has no `_actionStack`; loading adds an empty one.
  stored = { old: { fileDiffs: [{ ...diff, fileEditDescription: "", rawSearchReplaceText: "" }] } };
  disk["/app/a.ts"] = "zero\nif x:\n  two\n";
  store().onSetActiveSession("chat");
  await vi.waitFor(() => expect(diffsOf("old")).toHaveLength(1));
  await store().applyMessageAction({ type: "undo" }, "chat", "old");
  expect(disk["/app/a.ts"]).toBe("zero\none\ntwo\n");
});

test("a late description only replaces the placeholder of an edit nobody has decided on", async () => {
  const diffId = edit("/app/a.ts", "m1", "call");
  const changed = { line: 1, before: "a\n", after: "b\n" };
  const input = { changed, fileEditDescription: EDIT_DESCRIPTION_PLACEHOLDER };
  await store().setToolCallDiff(diffId, input);
  await vi.waitFor(() => expect(diffsOf("m1")[0].status).toBe("done"));
  await store().updateToolCallDiff(diffId, { fileEditDescription: "Says b" });
  // The placeholder is gone by now, so this description is ignored.
  await store().updateToolCallDiff(diffId, { fileEditDescription: "Too late" });
  expect(diffsOf("m1")[0].fileEditDescription).toBe("Says b");
});

test("a description that nobody writes any more doesn't stay announced", async () => {
  const changed = { line: 1, before: "a\n", after: "b\n" };
  const input = { changed, fileEditDescription: EDIT_DESCRIPTION_PLACEHOLDER };
  await store().setToolCallDiff(edit("/app/a.ts", "m1", "call"), input);
  // A load keeps the window's own version of edits that aren't saved yet. Only after this save
  // does it really take the stored ones.
  await vi.waitFor(() => expect(JSON.stringify(stored)).toContain('"done"'));
  const load = async () => {
    store().onSetActiveSession("chat");
    await vi.waitFor(() => expect(store()._loadingChatIds.size).toBe(0));
    return diffsOf("m1")[0].fileEditDescription;
  };
  // The window's own edit still has the placeholder, so its description may yet come.
  expect(await load()).toBe(EDIT_DESCRIPTION_PLACEHOLDER);
  await store().ensureFileDiffSync(new Set(), "/app");
  expect(await load()).toBe("");
});

test("closing a tab reads the edits of the other chats no second time", async () => {
  const read = vi.fn(() => ({}));
  host.answer("chat:get-chat-file-diffs", read);
  // Each call names the chat as still open, as when the tab of some other chat closes.
  for (let closed = 0; closed < 3; closed++) await store().ensureFileDiffSync(new Set(["chat"]), "/app");
  await vi.waitFor(() => expect(store()._loadingChatIds.size).toBe(0));
  expect(read).toHaveBeenCalledOnce();
});

test("an edit that ended early stays so when its comparison comes", async () => {
  const changed = { line: 1, before: "a", after: "b" };
  await store().setToolCallDiff(edit("/app/a.ts", "m1", "call"), { changed });
  store().updateFileDiffState(edit("/app/a.ts", "m1", "call"), "early-exit");
  // Nothing is supposed to change, so there is no condition to wait for; the pause just gives the
  // comparison time to arrive.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(diffsOf("m1")).toEqual([expect.not.objectContaining({ diffMergeResults: expect.anything() })]);
  expect(diffsOf("m1")[0].status).toBe("early-exit");
});

test("a chat that edits while its stored edits load keeps both", async () => {
  await merge(edit("a.ts", "m1"), pair("one", "1"));
  await merge(edit("b.ts", "m1"), "<<<<<<< SEARCH\n=======\nb\n>>>>>>> REPLACE");
  // Drops the chat from memory but not from the host, which still has both edits of m1.
  await store().ensureFileDiffSync(new Set(), "/app");
  expect(store().getDiffStatesByChat("chat")).toBeUndefined();

  let answer = (_diffs: unknown) => {};
  // Keeps the load open until the test calls `answer`, so that the next merge falls into it.
  host.answer("chat:get-chat-file-diffs", () => new Promise((resolve) => (answer = resolve)));
  store().onSetActiveSession("chat");
  const merged = merge(edit("a.ts", "m2"), pair("two", "2"));
  await vi.waitFor(() => expect(diffsOf("m2")[0]?.status).toBe("done"));
  answer(stored);
  // Awaited only after the answer, because saving waits for the running load.
  await merged;
  const paths = (messageId: string) => diffsOf(messageId).map(({ diffId }) => diffId.filepath);
  // The new edit of a.ts replaces the loaded one of m1, though that one wasn't in memory when the
  // merge began. The edit of b.ts is for another file and stays.
  expect([paths("m1"), paths("m2")]).toEqual([["b.ts"], ["a.ts"]]);
  expect(Object.keys(stored as object)).toEqual(["m1", "m2"]);
});
