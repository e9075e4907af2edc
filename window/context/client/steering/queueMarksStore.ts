/*
 * Holds the ids of waiting messages that are shown as being sent. The set is replaced, never
 * altered, and only when a call changes something, so repeated marks don't notify subscribers.
 */
import { create } from "zustand";

interface QueueMarksStore {
  /** waiting messages that are shown as being sent */
  queueIds: ReadonlySet<string>;
  mark(ids: readonly string[]): void;
  unmark(ids: readonly string[]): void;
}

export const useQueueMarksStore = create<QueueMarksStore>()((set, get) => ({
  queueIds: new Set(),
  mark: (ids) => {
    const { queueIds } = get();
    if (ids.some((id) => !queueIds.has(id))) set({ queueIds: new Set([...queueIds, ...ids]) });
  },
  unmark: (ids) => {
    const { queueIds } = get();
    if (ids.some((id) => queueIds.has(id)))
      set({ queueIds: new Set([...queueIds].filter((id) => !ids.includes(id))) });
  },
}));
