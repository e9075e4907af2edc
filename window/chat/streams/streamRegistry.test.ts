/*
 * Follows registry entries through their events and through cancelling. Fake timers let the
 * 8-second limit pass without a real wait.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createStreamRegistry } from "./streamRegistry";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const request = (requestId: string, sessionId = "chat") => ({ requestId, sessionId, messageId: "m" });

it("knows a request until it has ended, and tells its listeners", () => {
  const registry = createStreamRegistry();
  const events: string[] = [];
  // This listener comes first, so the next one hears of events only if the registry catches the
  // error.
  registry.onEvent(() => {
    throw new Error("a broken listener");
  });
  registry.onEvent(({ type, entry }) => events.push(`${type} ${entry.status}`));
  registry.register({ ...request("r"), startedAt: 5 });
  registry.update("r", { status: "streaming" });
  // Registering a known id again without a status or start time keeps "streaming" and 5, and is
  // announced as an update.
  registry.register(request("r"));
  expect(registry.get("r")).toMatchObject({ status: "streaming", startedAt: 5 });
  registry.update("r", { status: "completed" });
  expect(registry.get("r")).toBeUndefined();
  expect(events).toEqual([
    "added starting",
    "updated streaming",
    "updated streaming",
    "updated completed",
    "removed completed",
  ]);
});

it("cancels the requests of one chat and waits for their ends, 8 s at most", async () => {
  const registry = createStreamRegistry();
  const cancel = vi.fn();
  // A rejected response also counts as an end, so the wait below must resolve.
  registry.register({ ...request("a"), cancel, responsePromise: Promise.reject(new Error("aborted")) });
  registry.register({ ...request("b", "other"), cancel });
  await registry.cancelAllAndWait({ sessionId: "chat" });
  expect(cancel).toHaveBeenCalledOnce();
  expect(registry.list().map(({ requestId }) => requestId)).toEqual(["b"]);

  registry.register({ ...request("c"), responsePromise: new Promise(() => {}) });
  const waiting = registry.cancelAllAndWait();
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const outcome = expect(waiting).rejects.toThrow("cancelAllAndWait timeout");
  await vi.advanceTimersByTimeAsync(8000);
  await outcome;
  // Without a filter, "b" is cancelled as well, and both are gone despite the timeout.
  expect(registry.list()).toEqual([]);
});
