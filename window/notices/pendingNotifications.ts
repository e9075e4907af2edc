/*
 * Mirrors the host's queue of task notifications for each chat. Host events add and remove entries
 * once the listener runs, a drain takes the chat's entries from the host and then trims the local
 * list, and clearing empties both sides. These changes share one setter, which also raises the
 * revision. Some arriving types make the task registry read their task again.
 */
import type { StoreApi } from "zustand";
import type { TaskNotification } from "../../contract";
import { useTaskRegistryStore } from "./taskRegistryStore";

export interface PendingNotifications {
  /** each chat's notifications that the host still keeps, in order of arrival */
  _cacheBySession: ReadonlyMap<string, readonly TaskNotification[]>;
  getPendingCount(sessionId: string): number;
  getPending(sessionId: string): TaskNotification[];
  /** Takes the chat's notifications from the host's queue. */
  drainForPrompt(sessionId: string, turnToken: string): Promise<TaskNotification[]>;
  clearSession(sessionId: string): void;
  /** Follows the host's queue until the returned function is called. */
  initListener(): () => void;
}

type State = PendingNotifications & { _revision: number };

const TASK_RECONCILE_NOTIFICATION_TYPES = ["agent_completed", "process_completed"];

/**
 * Undefined without a window or without the API on it. Draining then gives an empty list, and
 * listening does nothing.
 */
const hostQueue = () => (typeof window === "undefined" ? undefined : window.notificationAPI);

export function pendingNotifications(
  set: StoreApi<State>["setState"],
  get: StoreApi<State>["getState"],
): PendingNotifications {
  // Builds a new map, so that subscribers comparing by reference see the change. An empty list
  // removes the chat's key, and the getters then fall back to 0 or an empty array.
  const setPending = (sessionId: string, pending: readonly TaskNotification[]) =>
    set((state) => {
      const cache = new Map(state._cacheBySession);
      if (pending.length) cache.set(sessionId, pending);
      else cache.delete(sessionId);
      return { _cacheBySession: cache, _revision: state._revision + 1 };
    });

  return {
    _cacheBySession: new Map(),
    getPendingCount: (sessionId) => get()._cacheBySession.get(sessionId)?.length ?? 0,
    getPending: (sessionId) => [...(get()._cacheBySession.get(sessionId) ?? [])],
    drainForPrompt: async (sessionId, turnToken) => {
      const queue = hostQueue();
      if (!queue) return [];
      // Holds the notification objects themselves, not their ids. This works because getPending
      // copies the array but not its entries.
      const before = new Set(get().getPending(sessionId));
      // If this rejects, the local list stays as it was and the caller gets the error.
      const drained = await queue.drain(sessionId, turnToken);
      // Needed for a notification that arrived during the wait and was still part of the answer.
      // It isn't in the earlier set, so without this check it would stay pending after being
      // handed over.
      const taken = new Set(drained.map(({ id }) => id));
      // The host still keeps notifications that arrived while it was responding.
      const waiting = get()
        .getPending(sessionId)
        .filter((notification) => !before.has(notification) && !taken.has(notification.id));
      setPending(sessionId, waiting);
      return drained;
    },
    clearSession: (sessionId) => {
      hostQueue()
        ?.clearSession(sessionId)
        .catch(() => {});
      // Doesn't wait for the host, and a failure there is ignored.
      setPending(sessionId, []);
    },
    initListener: () => {
      const queue = hostQueue();
      if (!queue) return () => {};
      const stops = [
        queue.onEnqueued(({ sessionId, notification }) => {
          const known = get().getPending(sessionId);
          // After a reconnection, the host sends all notifications again.
          if (known.some(({ id }) => id === notification.id)) return;
          setPending(sessionId, [...known, notification]);
          if (TASK_RECONCILE_NOTIFICATION_TYPES.includes(notification.type))
            void useTaskRegistryStore.getState().reconcileTaskFromMain(notification.taskId);
        }),
        queue.onDrained(({ sessionId, drainedIds }) => {
          const pending = get().getPending(sessionId);
          // An event without ids, or for a chat with nothing pending, leaves the revision alone.
          if (!drainedIds.length || !pending.length) return;
          setPending(
            sessionId,
            pending.filter(({ id }) => !drainedIds.includes(id)),
          );
        }),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
