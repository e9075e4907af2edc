// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { createBridge } from "../bridge";
import { createFakeTransport } from "../bridge/fakeTransport";
import { useTaskRegistryStore } from "./taskRegistryStore";

const task = (id: string, more: object = {}) => ({
  id,
  sessionId: "chat",
  type: "agent",
  status: "running",
  createdAt: 1,
  ...more,
});
const store = () => useTaskRegistryStore.getState();

test("follows the host's tasks and reads again those that may have ended unheard", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const stop = store().initListener();
  // A second call must return the same function instead of subscribing twice.
  expect(store().initListener()).toBe(stop);

  host.emit("task:registered", { task: task("1", { toolCallId: "call-a" }) });
  // Task 1 is now known under two tool calls. Task 2 then takes over call-a, so call-a leads to 2
  // and call-b still to 1.
  host.emit("task:status-changed", { task: task("1", { toolCallId: "call-b" }) });
  host.emit("task:registered", { task: task("2", { toolCallId: "call-a", status: "completed" }) });
  // The id is a number, so the task is ignored and the chat keeps two.
  host.emit("task:registered", { task: { id: 7 } });
  expect(["call-a", "call-b"].map((call) => store().getTaskByToolCallId(call)?.id)).toEqual(["2", "1"]);
  expect(store().getTasksBySession("chat")).toHaveLength(2);

  host.answer("task:get", () => task("1", { status: "failed" }));
  await store().reconcileTaskFromMain("1");
  // Task 2 has already ended and the next id isn't known, so neither asks the host. That leaves
  // the single request for task 1.
  await store().reconcileTaskFromMain("2");
  await store().reconcileTaskFromMain("unknown");
  expect(store().getTask("1")?.status).toBe("failed");
  expect(host.sent.filter(([channel]) => channel === "task:get")).toHaveLength(1);

  const { _revision } = store();
  host.emit("task:removed", { taskId: "unknown" });
  expect(store()._revision).toBe(_revision);
  // Removing task 1 must not touch call-a, which belongs to task 2 by now.
  host.emit("task:removed", { taskId: "1" });
  expect([store().getTask("1"), store().getTaskByToolCallId("call-a")?.id]).toEqual([undefined, "2"]);
  stop();
  host.emit("task:registered", { task: task("3") });
  expect(store().getTask("3")).toBeUndefined();
});
