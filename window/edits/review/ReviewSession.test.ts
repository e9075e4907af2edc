// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { ReviewSnapshotEntry, ReviewUndo } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { useNotificationQueueStore } from "../../notices";
import { ReviewSession } from "./ReviewSession";
import { mergeHunkDecisions, reviewDiffStats } from "./reviewDecisions";

let host: FakeTransport;
let session: ReviewSession;
/**
 * File texts by path. The text "locked" stands for a file that can be neither written nor
 * restored.
 */
let disk: Record<string, string>;

/**
 * The default texts differ in the first, third and last line, which gives three changes with the
 * numbers 0, 1 and 2.
 */
const entry = (filePath: string, changes: Partial<ReviewSnapshotEntry> = {}): ReviewSnapshotEntry => ({
  filePath,
  baselineContent: "a\nb\nc\nd\ne\n",
  baselineExisted: true,
  currentContent: "A\nb\nC\nd\nE\n",
  added: 3,
  removed: 3,
  completed: false,
  ...changes,
});
/**
 * Names exactly the given files as known to the host, so a file left out of a later call is
 * dropped from the review.
 */
const review = (...entries: ReviewSnapshotEntry[]) =>
  session.reconcileFrozen(
    entries,
    entries.map(({ filePath }) => filePath),
  );
/** The notices since the last call. */
const takeNotices = () => {
  // Reads the notices before clearing them, so that each check sees just what came up since the
  // one before.
  const told = useNotificationQueueStore.getState().getTransientErrors();
  useNotificationQueueStore.setState({ _transientErrors: [] });
  return told.map(({ message }) => message);
};
/**
 * Returns the text from before the write, which an undo later puts back.
 */
const write = ({ filePath, content }: { filePath: string; content: string }) => {
  if (disk[filePath] === "locked") throw new Error("locked");
  const previousOnDiskContent = disk[filePath];
  disk[filePath] = content;
  return { written: true, filePath, previousOnDiskContent };
};

beforeEach(() => {
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // Both files start with the text that `entry` gives as current, so they match their snapshots.
  disk = { a: "A\nb\nC\nd\nE\n", b: "A\nb\nC\nd\nE\n" };
  host.answer("fcs:writeReviewMerged", write);
  // A locked file is reported as not written and doesn't stop the others, so one batch can succeed
  // in part.
  host.answer("fcs:writeReviewMergedBatch", ({ files }: { files: Parameters<typeof write>[0][] }) =>
    files.map((file) => {
      try {
        return write(file);
      } catch {
        return { written: false, filePath: file.filePath, previousOnDiskContent: null };
      }
    }),
  );
  host.answer("fcs:undoReview", ({ items }: { items: ReviewUndo[] }) =>
    items.map(({ filePath, previousOnDiskContent }) => {
      if (disk[filePath] === "locked") return { filePath, restored: false };
      disk[filePath] = previousOnDiskContent ?? "";
      return { filePath, restored: true };
    }),
  );
  host.answer("fcs:setCompleted", () => {});
  // The notice store is shared by all sessions, so notices of the test before would show up in
  // this one.
  useNotificationQueueStore.setState({ _transientErrors: [] });
  session = new ReviewSession("chat");
});

test("reverting the rest of a file keeps what was accepted, and finishes it only when that was written", async () => {
  review(entry("a"));
  // Accepts the change from "c" to "C" and leaves the other two open.
  session.setDecisions({ a: { 1: true } });
  disk.a = "locked";
  await session.revertFile("a");
  // The failed write leaves the file unfinished and causes a single notice.
  expect([session.completeByPath.has("a"), takeNotices()]).toEqual([false, ["Couldn't save change to a"]]);
  disk.a = "A\nb\nC\nd\nE\n";
  await session.revertFile("a");
  // Changes 0 and 2 went back to "a" and "e", while the accepted "C" stayed. The finished file is
  // also folded.
  expect([disk.a, session.completeByPath.has("a"), session.getCollapsed("a")]).toEqual([
    "a\nb\nC\nd\ne\n",
    true,
    true,
  ]);
  expect(session.getDecisionCounts()).toEqual({ accepted: 1, reverted: 2 });
});

test("an undo that fails can be tried again", async () => {
  review(entry("a"), entry("b"));
  await session.acceptAll();
  disk.a = "locked";
  await session.undoLastAction();
  // The undo worked for b, which has no decisions any more. The locked file keeps its three, and
  // there is still something to undo for it.
  expect([session.canUndo(), session.decisionsOf("b"), session.decisionsOf("a")]).toEqual([
    true,
    {},
    { 0: true, 1: true, 2: true },
  ]);
  // Any text but "locked" makes the file writable again. The undo overwrites it with the text from
  // before the acceptance.
  disk.a = "anything";
  await session.undoLastAction();
  expect([disk.a, session.canUndo()]).toEqual(["A\nb\nC\nd\nE\n", false]);
});

test("undoing a file unfolds it and forgets all its actions, also within one on all files", async () => {
  review(entry("a"), entry("b"));
  // Rejects change 0, so the file has an undo entry of its own before the one that covers all
  // files.
  await session.writeMerged("a", "a\nb\nC\nd\nE\n", { 0: false });
  await session.acceptAll();
  await session.undoFile("a");
  expect([disk.a, session.decisionsOf("a")]).toEqual(["A\nb\nC\nd\nE\n", {}]);
  expect([session.getCollapsed("a"), session.getCollapsed("b")]).toEqual([false, true]);
  // The entry for file a alone is gone, and the one for all files now lists just b.
  expect(session.undoStack).toMatchObject([{ kind: "bulk", items: [{ filePath: "b" }] }]);
});

test("a file that was reverted with all others comes back with its snapshot", async () => {
  // The host hands over the snapshot that it deleted on reverting, since an undo has to bring that
  // back along with the text.
  const deletedRow = { baselineContent: "a", baselineExisted: true, createdAt: 1, snapshotId: "s" };
  host.answer("fcs:revertAll", () => [
    { reverted: true, filePath: "a", previousOnDiskContent: "now", deletedRow },
  ]);
  const undo = vi.fn(() => [{ filePath: "a", restored: true }]);
  host.answer("fcs:undoReview", undo);
  review(entry("a"));
  await session.writeMerged("a", "x", { 0: false });
  await session.revertAll();
  // No file is under review now, yet the three reverted changes still count, because they are
  // taken from the undo stack.
  expect([session.frozen.size, session.getDecisionCounts()]).toEqual([0, { accepted: 0, reverted: 3 }]);
  await session.undoFile("a");
  // The undo combines two actions: the snapshot comes from reverting all files, but the text and
  // the empty mapping are from before the first decision. The text "now", found when reverting,
  // would bring back just the last step.
  const restored = { snapshotId: "s", previousOnDiskContent: "A\nb\nC\nd\nE\n", previousMapping: {} };
  expect(undo).toHaveBeenCalledWith(
    expect.objectContaining({ items: [expect.objectContaining({ filePath: "a", ...restored })] }),
  );
});

test("failures of actions on all files are told once", async () => {
  host.answer("fcs:revertAll", () => [{ reverted: false, filePath: "a", previousOnDiskContent: null }]);
  review(entry("a"));
  await session.revertAll();
  // The notice speaks of all files and doesn't name the one that failed.
  expect(takeNotices()).toEqual(["Couldn't save change to all files"]);
  disk.a = "locked";
  await session.acceptAll();
  expect(takeNotices()).toEqual(["Couldn't save change to all files"]);
});

test("files keep the text that the review began with; finished ones stay finished", () => {
  const frozen = vi.fn();
  session.subscribeToFrozen(frozen);
  review(entry("a"), entry("b", { completed: true }));
  session.setFileComplete("a", true);
  review(entry("a", { currentContent: "later" }), entry("b", { completed: true }));
  // One call comes from subscribing and one from the first review. The second review brings the
  // same paths in the same order, so it isn't announced, and the text "later" isn't taken over.
  expect(frozen).toHaveBeenCalledTimes(2);
  expect(session.frozen.get("a")?.currentContent).toBe("A\nb\nC\nd\nE\n");
  expect([...session.completeByPath].sort()).toEqual(["a", "b"]);
  // File a is sent when it is finished, and again when the second list still has it as open. File
  // b came as completed from the host, so nothing is sent for it.
  expect(host.sent.filter(([channel]) => channel === "fcs:setCompleted")).toHaveLength(2);
  session.invalidateFile("a");
  expect([...session.frozen.keys()]).toEqual(["b"]);
});

test("what was decided in another window counts here", () => {
  review(entry("a", { decisions: {} }), entry("b"));
  session.setDecisions({ b: { 0: true } });
  // The entry of b carries no decisions, which says nothing about them, so the local ones stay. An
  // empty object would have replaced them.
  session.followDecisions([entry("a", { decisions: { 1: false } }), entry("b")]);
  expect(session.getSaveFileStates()).toEqual({ a: { 1: false }, b: { 0: true } });
  // A new session stands for a reload: it has no decisions of its own and takes them from the
  // first list of files.
  session = new ReviewSession("chat");
  review(entry("a", { decisions: { 1: false } }));
  expect(session.decisionsOf("a")).toEqual({ 1: false });
});

test("a review that was never folded counts as open", () => {
  review(entry("a"), entry("b"));
  // A file without a stored folding state counts as expanded.
  expect(session.areAnyExpanded()).toBe(true);
  session.setCollapsedAll(true);
  expect(session.areAnyExpanded()).toBe(false);
});

test("decisions on changes that are gone count for nothing", () => {
  const [baseline, current] = ["a\nb\n", "A\nb\n"];
  // These texts differ in one change, number 0. A decision on number 7 belongs to no change, so
  // the current text comes back as it is.
  expect(mergeHunkDecisions(baseline, current, { 7: false }, "x")).toBe(current);
  expect(reviewDiffStats(baseline, current, { 7: true }, "x")).toEqual({ added: 1, removed: 1 });
  // An accepted change is no longer counted, so nothing is left of the one line added and one
  // removed.
  expect(reviewDiffStats(baseline, current, { 0: true }, "x")).toEqual({ added: 0, removed: 0 });
});

test("a decision that the host refuses says why, and the review takes over the text that it has by now", async () => {
  // The notice gives the reason in its own words, without repeating the file's name from the
  // host's message.
  host.answer("fcs:writeReviewMerged", () => {
    throw new Error("a has changed meanwhile, so it was left as it is.");
  });
  review(entry("a", { decisions: {}, version: "1" }));
  const told = "Couldn't save change to a: it has changed meanwhile.";
  await session.writeMerged("a", "x", { 0: false });
  expect(takeNotices()).toEqual([told]);
  await session.acceptFile("a");
  expect(takeNotices()).toEqual([told]);
  // The decisions are the same as before, so it is the step from version "1" to "2" that makes the
  // review replace its frozen text.
  session.followDecisions([entry("a", { decisions: {}, version: "2", currentContent: "new\n" })]);
  expect(session.frozen.get("a")?.currentContent).toBe("new\n");
});
