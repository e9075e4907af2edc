// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { pendingPermissions } from "../../context";
import { orchestrationService, orchestratorEngine } from "../../engine";
import { useNotificationQueueStore, useTaskRegistryStore } from "../../notices";
import { NotificationDispatcher } from "./NotificationDispatcher";

let host: ReturnType<typeof createFakeTransport>;
let stops: (() => void)[];
let wake: ReturnType<typeof spyOnWake>;
let follow: ReturnType<typeof spyOnRuns>;
const spyOnWake = () => vi.spyOn(orchestrationService, "autoResumeFromNotifications");
const spyOnRuns = () => vi.spyOn(orchestratorEngine, "on");

/**
 * Reaches both listeners that `beforeEach` starts: the queue store, which counts the notification,
 * and the dispatcher, which schedules an attempt.
 */
const notify = (id: string) =>
  host.emit("notification:enqueued", {
    sessionId: "chat",
    notification: { id, sessionId: "chat", taskId: "task", type: "agent_needs_input" },
  });
/**
 * Empties the queue as a successful wake would. If the queue stayed filled, the dispatcher would
 * schedule another wake after each one, and the counts below would be wrong.
 */
const drain = async () => {
  useNotificationQueueStore.getState().clearSession("chat");
  return 1;
};

beforeEach(() => {
  vi.useFakeTimers();
  wake = spyOnWake().mockImplementation(drain);
  // Without a mock implementation the real `on` still runs, and the spy only records the
  // listeners. It has to be in place before `start()` registers them.
  follow = spyOnRuns();
  host = createFakeTransport();
  host.answer("notification:clear-session", () => {});
  // Must come before `start()`, which subscribes to nothing when `window.notificationAPI` is
  // missing.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  useNotificationQueueStore.setState(useNotificationQueueStore.getInitialState(), true);
  // Together with the project in the next line, this makes the chat one that may be woken: idle,
  // without an error and owned by this page.
  chatStore.getState().updateChatState({ isGenerating: false, hasError: false }, "chat");
  chatStore.getState().setSessionProject("chat", "/project");
  stops = [useNotificationQueueStore.getState().initListener(), new NotificationDispatcher().start()];
});

afterEach(() => {
  // Stopping also clears the dispatcher's timers, so none of them reaches into the next test.
  for (const stop of stops) stop();
  pendingPermissions.clear();
  localStorage.clear();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// The notifications come at 0, 50, 100, 150 and 200 ms, and each restarts the 200 ms delay. The
// loop ends at 250 ms, so the wake is due 150 ms later, at 400 ms.
test("a burst of notifications wakes an idle chat once, shortly after the last of them", async () => {
  for (let count = 0; count < 5; count++) {
    notify(String(count));
    await vi.advanceTimersByTimeAsync(50);
  }
  expect(wake).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(150);
  expect(wake.mock.calls).toEqual([["chat"]]);
});

test.each([
  ["works", () => chatStore.getState().updateChatState({ isGenerating: true }, "chat")],
  ["has failed", () => chatStore.getState().updateChatState({ hasError: true }, "chat")],
  ["still asks its user, after a reload", () => pendingPermissions.add("chat", "call")],
])("a chat that %s isn't woken", async (_what, make) => {
  make();
  notify("1");
  // Longer than both the 200 ms delay and the longest hold of 60 s, so a wake that was merely late
  // would show up too.
  await vi.advanceTimersByTimeAsync(70_000);
  expect(wake).not.toHaveBeenCalled();
});

test("a stopped chat goes on with what comes after the stop, not with what waited then", async () => {
  const { updateChatState } = chatStore.getState();
  updateChatState({ isGenerating: true, activeBranchPath: ["a1"] }, "chat");
  notify("1");
  // The attempt for the first notification runs in this second and gives up because the chat is
  // generating. The notification stays in the queue.
  await vi.advanceTimersByTimeAsync(1000);
  const reply = { id: "a1", messageData: { stopReason: "user_stop" } };
  // Writing into the map directly tells no subscriber. The state change in the next line does, and
  // the dispatcher then looks up the reply by the last id of the branch path, "a1".
  chatStore.getState()._messagesBySession.set("chat", [reply as never]);
  updateChatState({ isGenerating: false }, "chat");
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).not.toHaveBeenCalled();
  // A new notification is scheduled without the check for a stopped turn, which applies only to
  // attempts caused by a change of a chat.
  notify("2");
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).toHaveBeenCalledTimes(1);
  // `beforeEach` resets neither the messages nor the branch path, so the stopped reply would stay
  // in the chat for later tests.
  chatStore.getState()._messagesBySession.delete("chat");
  updateChatState({ activeBranchPath: undefined }, "chat");
});

// The hold starts when the first attempt runs, at 200 ms, and the second notification doesn't
// extend it. For commands it ends at 200 + 5000 = 5200 ms, between the checks at 5100 and 5300 ms.
test.each([
  ["other agents", "agent", 60_000],
  ["commands, which can be servers,", "process", 5000],
])("a wake waits for the chat's %s, but not for ever", async (_what, type, limit) => {
  const tasks = vi.spyOn(useTaskRegistryStore.getState(), "getTasksBySession");
  tasks.mockReturnValue([{ type, status: "running" }] as never);
  notify("1");
  await vi.advanceTimersByTimeAsync(limit / 2);
  notify("2");
  await vi.advanceTimersByTimeAsync(limit / 2 + 100);
  expect(wake).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(wake).toHaveBeenCalledTimes(1);
});

test("a wake waits no longer for a server when the last agent is done", async () => {
  const tasks = vi.spyOn(useTaskRegistryStore.getState(), "getTasksBySession");
  const server = { type: "process", status: "running" };
  tasks.mockReturnValue([server, { type: "agent", status: "running" }] as never);
  notify("1");
  await vi.advanceTimersByTimeAsync(20_000);
  tasks.mockReturnValue([server] as never);
  // The next attempt, at 20,200 ms, finds only a command and applies the limit of 5 s. Counted
  // from the start of the hold at 200 ms, that ran out long ago, so the remaining wait is cut to
  // 0.
  notify("2");
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).toHaveBeenCalledTimes(1);
});

test("a wake waits no longer for an agent that the user has stopped", async () => {
  const tasks = vi.spyOn(useTaskRegistryStore.getState(), "getTasksBySession");
  tasks.mockReturnValue([{ type: "agent", status: "running" }] as never);
  notify("1");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(wake).not.toHaveBeenCalled();
  tasks.mockReturnValue([{ type: "agent", status: "cancelled" }] as never);
  // Merges nothing, but still notifies the subscribers, which makes the dispatcher count the
  // running tasks again. No notification arrives here that could do so.
  useTaskRegistryStore.setState({});
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).toHaveBeenCalledTimes(1);
});

test("a chat that can't be woken is left alone after three attempts, until a turn of it ends well", async () => {
  // A failed wake isn't repeated by itself, so each attempt needs a notification. The first three
  // use up the limit, and the last two are ignored.
  wake.mockRejectedValue(new Error("no model"));
  for (let attempt = 0; attempt < 5; attempt++) {
    notify(String(attempt));
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(wake).toHaveBeenCalledTimes(3);
  // Calls the dispatcher's own listener without running a workflow. It resets the failures and
  // finds the queue still filled, which leads to the fourth attempt.
  const [, tellOfPause] = follow.mock.calls.findLast(([event]) => event === "workflow_paused") ?? [];
  tellOfPause?.({ sessionId: "chat" } as never);
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).toHaveBeenCalledTimes(4);
});

test("what arrives during a wake makes another one", async () => {
  wake.mockImplementationOnce(async () => {
    await drain();
    // Arrives after the queue was emptied but before the wake returns. Both the notification and
    // the check after the wake schedule an attempt, but the later one replaces the earlier timer,
    // so just one more wake follows.
    notify("2");
    return 1;
  });
  notify("1");
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).toHaveBeenCalledTimes(2);
});

test("a chat that only another page has open is left to that page", async () => {
  // The chat has a state and is idle, but no project was set for it here, so the page doesn't own
  // it.
  chatStore.getState().updateChatState({ isGenerating: false }, "theirs");
  const notification = { id: "1", sessionId: "theirs", taskId: "task", type: "agent_completed" } as const;
  host.emit("notification:enqueued", { sessionId: "theirs", notification });
  await vi.advanceTimersByTimeAsync(1000);
  expect(wake).not.toHaveBeenCalled();
});
