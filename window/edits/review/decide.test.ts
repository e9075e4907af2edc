// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { RevertedFile, ReviewedText, ReviewSnapshotEntry } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { useNotificationQueueStore } from "../../notices";
import {
  acceptAll,
  acceptFile,
  decideChange,
  revertAll,
  revertFile,
  undoFile,
  undoLastAction,
} from "./decide";
import { lastAction, namesOfReverts } from "./lastAction";
import { loadReview, reviewOf, useReviewChangesStore } from "./reviewChangesStore";

/**
 * Runs the review's decisions against a fake host that holds `files` in memory. An accept, partial
 * revert or undo is sent as a batch write, which replaces the entry in `files`, so a later
 * `loadReview` returns what was written. Whole-file reverts use other channels, which the tests
 * answer themselves. Results are read back from the window's store and from the notices, so both
 * host and store must start fresh for each test.
 */
let host: FakeTransport;
/** The host's files, and which of them it can't write now. */
let files: ReviewSnapshotEntry[];
let locked: string;
/**
 * What the host reports as reverted. The store keeps a decision whose file is no longer listed as
 * long as its `snapshotId` is in here.
 */
let reverts: RevertedFile[];

const chatId = "chat";
const entry = (filePath: string): ReviewSnapshotEntry => ({
  filePath,
  snapshotId: `snapshot of ${filePath}`,
  baselineContent: "a\nb\nc\nd\ne\n",
  baselineExisted: true,
  currentContent: "A\nb\nC\nd\nE\n",
  decisions: {},
  version: "1",
  added: 3,
  removed: 3,
  completed: false,
  begunAt: 0,
  changedAt: 0,
});
/**
 * Loads the files into the store too, because the decisions look their entries up there and do
 * nothing for a path that isn't loaded.
 */
const review = (...paths: string[]) => {
  files = paths.map(entry);
  return loadReview(chatId);
};
const shown = (path: string) => {
  const found = reviewOf(chatId).entries.find(({ filePath }) => filePath === path);
  return found && [found.decisions, found.completed, reviewOf(chatId).folded.has(path)];
};
const canUndo = () => lastAction(reviewOf(chatId)).length > 0;
/** The notices since the last call. */
const takeNotices = () => {
  const told = useNotificationQueueStore.getState().getTransientErrors();
  useNotificationQueueStore.setState({ _transientErrors: [] });
  return told.map(({ message }) => message);
};

beforeEach(() => {
  let now = 0;
  // Each call gives a later time. `lastAction` groups files by equal `at`, so with the real clock
  // two quick actions could share a millisecond and be undone as one.
  vi.spyOn(Date, "now").mockImplementation(() => now++);
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  [locked, reverts] = ["", []];
  host.answer("fcs:list", () => ({ entries: files, knownPaths: files.map(({ filePath }) => filePath) }));
  host.answer("fcs:stats", () => reviewOf(chatId).stats);
  host.answer("fcs:reverts", () => reverts);
  // One answer per wanted file, in the same order, because `write` matches answers to files by
  // their place.
  host.answer("fcs:writeReviewMergedBatch", ({ files: wanted }: { files: ReviewedText[] }) =>
    wanted.map(({ filePath, decisions = {}, completed = true }) => {
      if (filePath === locked)
        return { written: false, filePath, reason: "Error: the file has changed meanwhile, so it was left." };
      // Puts a new object in place of the old one, so an entry that a test took out earlier keeps
      // the decisions it had then.
      files = files.map((file) => (file.filePath === filePath ? { ...file, decisions, completed } : file));
      return { written: true, filePath, previousOnDiskContent: null };
    }),
  );
  useNotificationQueueStore.setState({ _transientErrors: [] });
  // The store is shared by the whole module; decisions left from an earlier test could otherwise
  // still be undone here.
  useReviewChangesStore.setState({ reviews: new Map() });
});

test("reverting the rest of a file keeps what was accepted, and finishes it only when that was written", async () => {
  await review("a");
  await decideChange(chatId, files[0], { 1: true });
  locked = "a";
  // Change 1 is accepted, so this goes through the batch write and not `fcs:revertFile`. The write
  // is refused, and the store must keep `{ 1: true }` with the file open and unfolded.
  await revertFile(chatId, "a");
  expect(shown("a")).toEqual([{ 1: true }, false, false]);
  expect(takeNotices()).toEqual(["Couldn't save change to a: it has changed meanwhile."]);
  locked = "";
  await revertFile(chatId, "a");
  // Rejecting the rest gives `false` to 0, 1 and 2, and the earlier decisions are laid over that,
  // so 1 stays `true`.
  expect(shown("a")).toEqual([{ 0: false, 1: true, 2: false }, true, true]);
});

test("a file with no change left is reverted, and not shown as accepted", async () => {
  await review("a", "b");
  host.answer("fcs:revertFile", ({ filePath }: { filePath: string }) => {
    files = files.filter((file) => file.filePath !== filePath);
    return { reverted: true, filePath, previousOnDiskContent: null };
  });
  // The first two rounds are plain writes. The third leaves nothing undecided and nothing
  // accepted, so `decideChange` has the host revert the whole file instead of finishing it.
  for (const index of [0, 1, 2]) {
    const [present] = reviewOf(chatId).entries;
    await decideChange(chatId, present, { ...present.decisions, [index]: false });
  }
  // `a` is gone by now, so `files[0]` is `b`. A rejected change doesn't count as accepted, so
  // `revertFile` reverts all of `b`.
  await decideChange(chatId, files[0], { 1: false });
  await revertFile(chatId, "b");
  // No view watches this chat, so the reload after a revert fetches only the totals. The entries
  // disappear with this load.
  await loadReview(chatId);
  expect([shown("a"), shown("b")]).toEqual([undefined, undefined]);
});

test("a revert that the host refuses for the user's lines is told, and leaves the decisions as they are", async () => {
  await review("a", "b");
  // Has no `written` field, so the batch write counts it as failed as well; `isMixed` selects the
  // "Not reverted" notice over the one for failed saves.
  const refuse = ({ filePath }: { filePath: string }) => ({ filePath, reverted: false, isMixed: true });
  host.answer("fcs:revertFile", refuse);
  await revertFile(chatId, "a");
  host.answer("fcs:writeReviewMergedBatch", ({ files: wanted }: { files: ReviewedText[] }) =>
    wanted.map(refuse),
  );
  // Two changes stay undecided, so this refusal comes through the batch write, while that of `a`
  // came through `fcs:revertFile`.
  await decideChange(chatId, files[1], { 0: false });
  expect([shown("a"), shown("b")]).toEqual([
    [{}, false, false],
    [{}, false, false],
  ]);
  expect(takeNotices()).toEqual([
    expect.stringMatching(/^Not reverted: a\./),
    expect.stringMatching(/^Not reverted: b\./),
  ]);
});

test("a file that isn't reverted is named, with its former name if the chat has renamed it", async () => {
  const left = { reverted: false, isMixed: true, previousOnDiskContent: null };
  host.answer("fcs:revertAll", () => [
    { ...left, filePath: "b", formerPath: "a" },
    { ...left, filePath: "c" },
  ]);
  await revertAll(chatId);
  // Only `b` has a `formerPath`, so only it gets the extra sentence. Mixed files aren't counted as
  // failed saves, so no message about all files appears.
  expect(takeNotices()).toEqual([expect.stringMatching(/^Not reverted: b, c\. .* a is still named b\.$/)]);
});

test("an undo that fails can be tried again", async () => {
  await review("a", "b");
  await acceptAll(chatId);
  locked = "a";
  await undoLastAction(chatId);
  // `b` was reopened and no longer matches its recorded decision, which leaves `a` as the last
  // action. The second undo therefore concerns `a` alone.
  expect([canUndo(), shown("b"), shown("a")]).toEqual([
    true,
    [{}, false, false],
    [{ 0: true, 1: true, 2: true }, true, true],
  ]);
  locked = "";
  await undoLastAction(chatId);
  expect([shown("a"), canUndo()]).toEqual([[{}, false, false], false]);
});

test("undoing a file unfolds it and forgets all its actions, also within one on all files", async () => {
  await review("a", "b");
  await decideChange(chatId, files[0], { 0: false });
  await acceptAll(chatId);
  await undoFile(chatId, "a");
  expect([shown("a"), shown("b")?.[2]]).toEqual([[{}, false, false], true]);
  // Both records of `a` differ from its entry, which has no decisions now, so they are passed
  // over. The accept of `b` still matches.
  expect(lastAction(reviewOf(chatId))).toMatchObject([{ snapshotId: "snapshot of b" }]);
});

test("a revert is undone by what the host kept, and then the decisions before it", async () => {
  await review("a");
  await decideChange(chatId, files[0], { 0: false });
  // Taken after the decision, so the file that the host puts back still has `{ 0: false }`.
  const [file] = files;
  host.answer("fcs:revertAll", () => {
    const { filePath, snapshotId } = file;
    // The time comes from the same clock as the decision's and is later, so the revert is undone
    // first.
    reverts = [{ filePath, snapshotId, at: Date.now(), isOvertaken: false, calls: [] }];
    files = [];
    return [{ reverted: true, filePath, previousOnDiskContent: null }];
  });
  host.answer("fcs:undoReverts", ({ snapshotIds }: { snapshotIds: string[] }) => {
    [files, reverts] = [[file], []];
    return snapshotIds.map(() => ({ filePath: "a", restored: true }));
  });
  await revertAll(chatId);
  await loadReview(chatId);
  expect(shown("a")).toBeUndefined();
  await undoLastAction(chatId);
  await loadReview(chatId);
  expect(shown("a")).toEqual([{ 0: false }, false, false]);
  // With the file listed again, the earlier decision matches its entry and can be undone in turn.
  await undoLastAction(chatId);
  expect([shown("a"), canUndo()]).toEqual([[{}, false, false], false]);
});

test("an undo of a revert names the files that the chat has changed since", async () => {
  const at = Date.now();
  reverts = ["a", "b"].map((filePath) => {
    const revert = { filePath, snapshotId: filePath, at, calls: [] };
    // Both have the same time and so form one action, but the chat has changed `a` since. The time
    // of the last action is taken from `b`, and `a` is included because it shares it.
    return { ...revert, isOvertaken: filePath === "a" };
  });
  reverts.push({ ...reverts[0], filePath: "old", snapshotId: "old", at: at - 1 });
  await review();
  expect(namesOfReverts(lastAction(reviewOf(chatId)))).toBe("b");
  host.answer("fcs:undoReverts", ({ snapshotIds }: { snapshotIds: string[] }) => {
    reverts = reverts.filter(({ filePath }) => filePath !== "b");
    return snapshotIds.map((filePath) => ({ filePath, restored: filePath === "b" }));
  });
  await undoLastAction(chatId);
  expect(takeNotices()).toEqual([expect.stringMatching(/^Not put back: a\./)]);
  await loadReview(chatId);
  // Just overtaken reverts are left. They give no latest time, so there is nothing to undo.
  expect(canUndo()).toBe(false);
});

test("failures of actions on all files are told once", async () => {
  // The single answer failed, so failures equal the total and one message stands for all files.
  host.answer("fcs:revertAll", () => [{ reverted: false, filePath: "a", previousOnDiskContent: null }]);
  await review("a");
  await revertAll(chatId);
  expect(takeNotices()).toEqual(["Couldn't save change to all files"]);
  locked = "a";
  await loadReview(chatId);
  await acceptAll(chatId);
  expect(takeNotices()).toEqual(["Couldn't save change to all files"]);
});

test("what another window decided since can't be undone here, also after the project's folder was renamed", async () => {
  await review("old/a", "old/b");
  await acceptFile(chatId, "old/a");
  await acceptFile(chatId, "old/b");
  // The paths change but `snapshotId` stays, and decisions are matched to entries by that.
  files = files.map((file) => ({ ...file, filePath: file.filePath.replace("old", "new") }));
  files[1].decisions = { 0: false };
  await loadReview(chatId);
  expect(shown("new/b")?.[0]).toEqual({ 0: false });
  // The accept of `b` is newer, but its entry now has other decisions. The undo skips it and
  // reopens `new/a`.
  await undoLastAction(chatId);
  expect([shown("new/a")?.[0], shown("new/b")?.[0], canUndo()]).toEqual([{}, { 0: false }, false]);
});
