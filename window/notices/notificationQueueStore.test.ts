// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TaskNotification } from "../../contract";
import { createBridge } from "../bridge";
import { createFakeTransport } from "../bridge/fakeTransport";
import { useNotificationQueueStore } from "./notificationQueueStore";
import { showSaveFailedToast } from "./showSaveFailedToast";
import { useTaskRegistryStore } from "./taskRegistryStore";

/**
 * Reads the state anew on each call, because every change replaces the state object.
 */
const store = () => useNotificationQueueStore.getState();
const notification = (id: string, type = "agent_needs_input"): TaskNotification => ({
  id,
  type,
  sessionId: "chat",
  taskId: `task-${id}`,
});

let host: ReturnType<typeof createFakeTransport>;
let stop: () => void;
/**
 * Plays the host announcing a notification for the one chat used here.
 */
const queue = (id: string, type?: string) =>
  host.emit("notification:enqueued", { sessionId: "chat", notification: notification(id, type) });

beforeEach(() => {
  vi.useFakeTimers();
  host = createFakeTransport();
  // The bridge puts its APIs on window, so the stores under test talk to the fake host.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // The store lives as long as the module, so each test sets it back. With true, the state is
  // replaced instead of merged.
  useNotificationQueueStore.setState(useNotificationQueueStore.getInitialState(), true);
  stop = store().initListener();
});

afterEach(() => {
  stop();
  vi.useRealTimers();
});

test("follows the host's queue and has finished tasks read anew", () => {
  const reconcile = vi.spyOn(useTaskRegistryStore.getState(), "reconcileTaskFromMain");
  queue("1");
  queue("2", "agent_completed");
  expect(store().getPendingCount("chat")).toBe(2);
  // Only the second notification has a type that makes the registry read its task again.
  expect(reconcile.mock.calls).toEqual([["task-2"]]);
  const { _revision } = store();
  // A drain without ids must not raise the revision, or subscribers would update for nothing.
  host.emit("notification:drained", { sessionId: "chat", drainedIds: [] });
  expect(store()._revision).toBe(_revision);
  host.emit("notification:drained", { sessionId: "chat", drainedIds: ["1"] });
  expect(store().getPending("chat")).toEqual([notification("2", "agent_completed")]);
});

test("a drain empties what was known before it, and keeps what arrives meanwhile", async () => {
  for (const id of ["1", "2", "3"]) queue(id);
  // Notification 4 arrives while the host is answering. 1 and 2 are handed over, and 3 goes as
  // well because it was known before the drain, so 4 alone is left.
  host.answer("notification:drain", () => {
    queue("4");
    return [notification("1"), notification("2")];
  });
  expect(await store().drainForPrompt("chat", "turn")).toHaveLength(2);
  expect(store().getPending("chat")).toEqual([notification("4")]);
});

test("a toast stays as long as it is pointed at, then for the time it had left", () => {
  store().showTransientToast("Saved", "success");
  const [{ id }] = store().getTransientErrors();
  // Of 4000 ms, 1500 pass and 2500 are left. The 10 seconds of pause don't count, so after 2400 ms
  // more the toast still has 100 ms, and the next step ends it.
  vi.advanceTimersByTime(1500);
  store().pauseTransient(id);
  vi.advanceTimersByTime(10_000);
  store().resumeTransient(id);
  vi.advanceTimersByTime(2400);
  expect(store().getTransientErrors()).toHaveLength(1);
  vi.advanceTimersByTime(100);
  expect(store().getTransientErrors()).toHaveLength(0);
  // Dismissing a toast that has already gone must change nothing, not even the revision.
  const { _revision } = store();
  store().dismissTransientError(id);
  expect(store()._revision).toBe(_revision);
});

test("a failed save names the file alone", () => {
  // Covers a Windows path, the marker for several files, and a path with an error whose code has a
  // known reason.
  showSaveFailedToast("C:\\work\\notes.md");
  showSaveFailedToast("all files");
  showSaveFailedToast("/work/a.ts", new Error("EACCES: permission denied"));
  expect(store().getTransientErrors()).toMatchObject([
    { message: "Couldn't save change to notes.md", level: "error" },
    { message: "Couldn't save change to all files" },
    { message: "Couldn't save change to a.ts: it may not be written." },
  ]);
});
