// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ReviewSnapshotEntry, ReviewUndo } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useSubscribed } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { ReviewSession } from "../review/ReviewSession";
import { ReviewFileList, type ReviewFileListProps } from "./ReviewFileList";
import { useReviewNavigation } from "./useReviewNavigation";

let disk: Record<string, string>;
let session: ReviewSession;
const leave = vi.fn();
const press = (key: string, more: object = {}) => fireEvent.keyDown(document.body, { key, ...more });

beforeEach(() => {
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(private readonly tell: (entries: { isIntersecting: boolean; target: Element }[]) => void) {}
      observe = (target: Element) => this.tell([{ isIntersecting: true, target }]);
      unobserve() {}
    },
  );
  disk = { "/a": "A\nb\nC\n", "/b": "A\nb\nC\n", "/c": "A\nb\nC\n" };
  const host = createFakeTransport();
  host.answer("fcs:setCompleted", () => {});
  host.answer("fcs:writeReviewMerged", ({ filePath, content }: { filePath: string; content: string }) => {
    if (disk[filePath] === "locked") return { written: false, previousOnDiskContent: null };
    const previousOnDiskContent = disk[filePath];
    disk[filePath] = content;
    return { written: true, filePath, previousOnDiskContent };
  });
  host.answer("fcs:undoReview", ({ items }: { items: ReviewUndo[] }) =>
    items.map(({ filePath, previousOnDiskContent }) => {
      disk[filePath] = previousOnDiskContent ?? "";
      return { filePath, restored: true };
    }),
  );
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  useNotificationQueueStore.setState({ _transientErrors: [] });
  leave.mockClear();
  session = new ReviewSession("chat");
  const entries = Object.keys(disk).map(
    (filePath): ReviewSnapshotEntry => ({
      filePath,
      baselineContent: "a\nb\nc\n",
      baselineExisted: true,
      currentContent: "A\nb\nC\n",
      added: 2,
      removed: 2,
      completed: false,
    }),
  );
  session.reconcileFrozen(entries, Object.keys(disk));
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

function Review(props: Partial<ReviewFileListProps>) {
  return (
    <ReviewFileList
      isActive
      session={session}
      blocks={[...session.frozen.values()].map(({ filePath, baselineContent, currentContent }) => ({
        filename: filePath,
        state: "done",
        content: "",
        originalContent: baselineContent,
        result: currentContent ?? "",
        errors: [],
      }))}
      saveFileStates={useSubscribed(session.subscribeToSaveFileStates, session.getSaveFileStates())}
      canUndo={useSubscribed(session.subscribeToCanUndo, session.canUndo())}
      switchToChatView={leave}
      reviewDiffStyle="unified"
      reviewWordWrap={false}
      onReviewDiffStyleChange={() => {}}
      onReviewWordWrapChange={() => {}}
      onToggleCollapseAll={() => {}}
      onReviewLineDecisionApplied={(path, content, mapping) => session.writeMerged(path, content, mapping)}
      {...props}
    />
  );
}

const PATHS = ["/a", "/b", "/c"];
function Navigation() {
  useReviewNavigation(session, PATHS);
  return <input aria-label="text" />;
}

test("a change is decided on the disk, a refused one is shown as open again, and Ctrl+Z takes the last one back", async () => {
  render(<Review />);
  fireEvent.click(screen.getAllByTestId("review-diff-revert-0")[0]);
  await waitFor(() => expect(disk["/a"]).toBe("a\nb\nC\n"));
  disk["/b"] = "locked";
  fireEvent.click(screen.getAllByTestId("review-diff-accept-0")[0]);
  await waitFor(() => expect(useNotificationQueueStore.getState().getTransientErrors()).toHaveLength(1));
  expect(screen.getAllByTestId("review-diff-accept-0")).toHaveLength(2);

  press("z", { ctrlKey: true, shiftKey: true });
  press("z", { ctrlKey: true });
  await waitFor(() => expect(disk["/a"]).toBe("A\nb\nC\n"));
  await waitFor(() => expect(screen.getAllByTestId("review-diff-accept-0")).toHaveLength(3));
});

test("a file whose last change is decided is finished, and open again after an undo", async () => {
  render(<Review />);
  for (const change of [0, 1]) {
    fireEvent.click(screen.getAllByTestId(`review-diff-accept-${change}`)[0]);
    await waitFor(() => expect(session.decisionsOf("/a")[change]).toBe(true));
  }
  expect([...session.completeByPath]).toEqual(["/a"]);
  await session.undoLastAction();
  await waitFor(() => expect(session.completeByPath.size).toBe(0));
});

test("an empty new file waits for its decision like any other", async () => {
  const empty = { baselineContent: "", baselineExisted: false, currentContent: "" };
  disk = { "/empty": "" };
  const entry = { filePath: "/empty", ...empty, decisions: {}, added: 0, removed: 0, completed: false };
  session.reconcileFrozen([entry], ["/empty"]);
  render(<Review onRequestFileAccept={(path) => session.acceptFile(path)} />);
  expect(session.completeByPath.size).toBe(0);
  fireEvent.click(screen.getByRole("button", { name: "Accept File" }));
  await waitFor(() => expect(session.completeByPath.size).toBe(1));
  session.reconcileFrozen([entry], ["/empty"]);
  expect(session.completeByPath.size).toBe(0);
});

test("Escape first gives up the chosen file, then leaves; a hidden review hears no keys", () => {
  session.setSelectedPath("/a");
  const { rerender } = render(<Review isActive={false} />);
  press("Escape");
  expect(session.getSelectedPath()).toBe("/a");
  rerender(<Review />);
  press("Escape");
  expect([session.getSelectedPath(), leave.mock.calls.length]).toEqual([null, 0]);
  press("Escape");
  expect(leave).toHaveBeenCalledOnce();
});

test("keys go through the files, and an accepted one leads to the next that is open", async () => {
  render(<Navigation />);
  fireEvent.keyDown(screen.getByLabelText("text"), { key: "s" });
  expect(session.getSelectedPath()).toBeNull();
  press("ArrowUp");
  expect(session.getSelectedPath()).toBe("/a");
  session.markFilesCompleteLocally(["/b"]);
  press("a");
  await waitFor(() => expect(session.completeByPath.has("/a")).toBe(true));
  expect(session.getSelectedPath()).toBe("/c");
  press("ArrowDown");
  expect(session.getSelectedPath()).toBe("/c");
  press("a");
  await waitFor(() => expect(session.getSelectedPath()).toBeNull());
});
