// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { lastReplyOf, type ReviewedText, type ReviewSnapshotEntry } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useNotificationQueueStore } from "../../notices";
import { undoLastAction } from "../review/decide";
import { changeReview, reviewOf, useReviewChangesStore } from "../review/reviewChangesStore";
import { ReviewChangesSidePanel } from "./ReviewChangesSidePanel";
import { ReviewFileList } from "./ReviewFileList";

/** the decisions that the host has carried out, and a file that it can't write */
let disk: Record<string, ReviewedText["decisions"]>;
/**
 * The host reads this at each write, so a test can lock a file halfway through.
 */
let locked: string;
const chatId = "chat";
/**
 * A function, since the store replaces its state and a value read once would go stale.
 */
const selected = () => reviewOf(chatId).selectedPath;
const select = (selectedPath: string) => changeReview(chatId, { selectedPath });
/**
 * The paths of the finished files, in the order of the entries; an unfinished one adds an empty
 * array, which `flatMap` drops.
 */
const finished = () =>
  reviewOf(chatId).entries.flatMap(({ filePath, completed }) => (completed ? filePath : []));
const leave = vi.fn();
/**
 * Keys go to the body, as if no text field had the focus.
 */
const press = (key: string, more: object = {}) => fireEvent.keyDown(document.body, { key, ...more });

// The stores and the variables above belong to the module and outlive a test, so each test starts
// by resetting them.
beforeEach(() => {
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(private readonly tell: (entries: { isIntersecting: boolean; target: Element }[]) => void) {}
      /**
       * Reports each element as visible as soon as it is observed. There is no real layout here,
       * so code that waits for an element to come into view would otherwise never draw it.
       */
      observe = (target: Element) => this.tell([{ isIntersecting: true, target }]);
      unobserve() {}
    },
  );
  [disk, locked] = [{}, ""];
  const host = createFakeTransport();
  host.answer("fcs:writeReviewMergedBatch", ({ files }: { files: ReviewedText[] }) =>
    files.map(({ filePath, decisions }) => {
      // A refused write leaves `disk` as it was, so the tests can tell it from one that was
      // carried out.
      if (filePath === locked) return { written: false, filePath, previousOnDiskContent: null };
      disk[filePath] = decisions;
      return { written: true, filePath, previousOnDiskContent: null };
    }),
  );
  // Puts the bridge to the fake host on `window` before anything is rendered or decided.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // An error left by an earlier test would spoil the count of errors in a later one.
  useNotificationQueueStore.setState({ _transientErrors: [] });
  leave.mockClear();
  // Drops all reviews first, including that of the last reply, then fills in the chat's three
  // files.
  useReviewChangesStore.setState({ reviews: new Map() });
  changeReview(chatId, { isLoaded: true, entries: ["/a", "/b", "/c"].map((path) => entryOf(path)) });
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * By default the first and third lines differ and the second is the same, which makes two separate
 * changes, 0 and 1. `changes` is spread last, so it overrides any default.
 */
const entryOf = (filePath: string, changes: Partial<ReviewSnapshotEntry> = {}): ReviewSnapshotEntry => ({
  filePath,
  snapshotId: filePath,
  baselineContent: "a\nb\nc\n",
  baselineExisted: true,
  currentContent: "A\nb\nC\n",
  decisions: {},
  version: "1",
  added: 2,
  removed: 2,
  completed: false,
  begunAt: 0,
  changedAt: 0,
  ...changes,
});

const Review = ({ isActive = true }: { isActive?: boolean }) => (
  <ReviewFileList chatId={chatId} isActive={isActive} onExit={leave} onOpenFile={() => {}} />
);

test("a change is decided on the disk, a refused one is shown as open again, and Ctrl+Z takes the last one back", async () => {
  render(<Review />);
  // The first match belongs to `/a`, as the files are drawn in the order of the entries.
  fireEvent.click(screen.getAllByTestId("review-diff-revert-0")[0]);
  await waitFor(() => expect(disk["/a"]).toEqual({ 0: false }));
  locked = "/b";
  // The buttons of the change just decided in `/a` are gone, so the first match is now the one in
  // `/b`, which the host refuses to write.
  fireEvent.click(screen.getAllByTestId("review-diff-accept-0")[0]);
  await waitFor(() => expect(useNotificationQueueStore.getState().getTransientErrors()).toHaveLength(1));
  // The two are `/b`, open again after the refusal, and `/c`. In `/a` this change stays decided.
  expect(screen.getAllByTestId("review-diff-accept-0")).toHaveLength(2);

  press("z", { ctrlKey: true, shiftKey: true });
  press("z", { ctrlKey: true });
  // The refused decision on `/b` isn't there to be undone, so the undo reaches the revert in `/a`.
  // Its decisions are empty again, and all three files offer change 0.
  await waitFor(() => expect(disk["/a"]).toEqual({}));
  await waitFor(() => expect(screen.getAllByTestId("review-diff-accept-0")).toHaveLength(3));
});

test("a file whose last change is decided is finished, and open again after an undo", async () => {
  render(<Review />);
  // The second decision doesn't wait until the first is written.
  for (const change of [0, 1]) fireEvent.click(screen.getAllByTestId(`review-diff-accept-${change}`)[0]);
  // Both changes must have been counted. If the second decision overwrote the first, one would
  // still be open and the file unfinished.
  await waitFor(() => expect(finished()).toEqual(["/a"]));
  await undoLastAction(chatId);
  expect(finished()).toEqual([]);
});

test("before all is reverted, the user reads how many files that deletes", () => {
  // Without a baseline the file counts as made by the chat, and reverting it means deleting it.
  const made = { baselineContent: "", baselineExisted: false };
  changeReview(chatId, {
    entries: [
      entryOf("/changed"),
      entryOf("/made", made),
      entryOf("/made and deleted", { ...made, currentContent: null }),
      entryOf("/accepted", { ...made, completed: true }),
    ],
  });
  render(<ReviewChangesSidePanel chatId={chatId} />);
  fireEvent.click(screen.getByRole("button", { name: "Revert All" }));
  // Only `/made` counts: `/changed` existed before, `/made and deleted` is already gone, and
  // `/accepted` is finished.
  expect(screen.getByRole("status").textContent).toContain("This deletes 1 new file");
});

test("in a new file, the user decides on the last reply's changes alone, and on the rest only as a whole", async () => {
  const text = { baselineContent: "", baselineExisted: false, added: 3, removed: 0 };
  changeReview(chatId, { entries: [entryOf("/made", text)] });
  // Here `baselineExisted` keeps its default of true, because the file was there before the last
  // reply. That is why its changes can be decided one by one.
  changeReview(lastReplyOf(chatId), { isLoaded: true, entries: [entryOf("/made", { snapshotId: "reply" })] });
  render(<Review />);
  const buttons = () => screen.queryAllByTestId(/^review-diff-revert/).length;
  // These are the reply's changes 0 and 1. The chat's own review sees the whole file as a single
  // change.
  expect(buttons()).toBe(2);
  fireEvent.click(screen.getByTestId("review-diff-revert-0"));
  await waitFor(() => expect(disk["/made"]).toEqual({ 0: false }));
  fireEvent.click(screen.getByTestId("review-diff-accept-1"));
  await waitFor(() => expect(disk["/made"]).toEqual({ 0: false, 1: true }));
  // A further click in the same place must not revert the whole file.
  await waitFor(() => expect(buttons()).toBe(0));
  // Deciding all of the reply's changes doesn't decide on the file, whose earlier lines are still
  // open.
  expect(finished()).toEqual([]);
  press("z", { ctrlKey: true });
  // The undo takes back only the acceptance of change 1, so a single button returns.
  await waitFor(() => expect(buttons()).toBe(1));
  fireEvent.click(screen.getByRole("button", { name: "Accept File" }));
  await waitFor(() => expect(finished()).toEqual(["/made"]));
});

test("an empty new file waits for its decision like any other", async () => {
  // Both texts are the same, so there is no changed line to click on. The file must still not
  // count as finished by itself.
  const empty = { baselineContent: "", baselineExisted: false, currentContent: "" };
  changeReview(chatId, { entries: [entryOf("/empty", empty)] });
  render(<Review />);
  fireEvent.click(screen.getByRole("button", { name: "Accept File" }));
  await waitFor(() => expect(finished()).toEqual(["/empty"]));
  await undoLastAction(chatId);
  expect(finished()).toEqual([]);
});

test("Escape first gives up the chosen file, then leaves; a hidden review hears no keys", () => {
  select("/a");
  // An inactive review is drawn but must ignore both keys, so `/a` stays selected.
  const { rerender } = render(<Review isActive={false} />);
  press("Escape");
  press("ArrowDown");
  expect(selected()).toBe("/a");
  rerender(<Review />);
  press("Escape");
  // The first Escape clears the selection and doesn't call `onExit` yet; the second one does.
  expect([selected(), leave.mock.calls.length]).toEqual([null, 0]);
  press("Escape");
  expect(leave).toHaveBeenCalledOnce();
});

test("keys go through the files, and an accepted one leads to the next that is open", async () => {
  render(
    <>
      <Review />
      <input aria-label="text" />
    </>,
  );
  // Typing in a text field must not move the selection.
  fireEvent.keyDown(screen.getByLabelText("text"), { key: "s" });
  expect(selected()).toBeNull();
  // With nothing selected, even the key for going back picks the first file.
  press("ArrowUp");
  expect(selected()).toBe("/a");
  // Finishes `/b` alone, so that accepting `/a` has a file to skip.
  changeReview(chatId, {
    entries: reviewOf(chatId).entries.map((entry) => ({ ...entry, completed: entry.filePath === "/b" })),
  });
  press("a");
  await waitFor(() => expect(finished()).toContain("/a"));
  expect(selected()).toBe("/c");
  // `/c` is the last file and the arrow keys don't wrap around, so the selection stays.
  press("ArrowDown");
  expect(selected()).toBe("/c");
  // Accepting does wrap around, but `/a` and `/b` are finished, so no file is left to select.
  press("a");
  await waitFor(() => expect(selected()).toBeNull());
});
