import { create } from "zustand";

/** What happened in a chat that the user isn't looking at. */
export type TabStatus = "attention" | "done" | "error";

interface TabStatusStore {
  /** by the id of the tab */
  statuses: ReadonlyMap<string, TabStatus>;
  setStatus(tabId: string, status: TabStatus): void;
  clearStatus(tabId: string): void;
}

export const useTabStatusStore = create<TabStatusStore>()((set, get) => ({
  statuses: new Map(),
  setStatus: (tabId, status) => set({ statuses: new Map(get().statuses).set(tabId, status) }),
  clearStatus: (tabId) => {
    const statuses = new Map(get().statuses);
    if (statuses.delete(tabId)) set({ statuses });
  },
}));

export const useTabStatuses = (): TabStatusStore["statuses"] => useTabStatusStore(({ statuses }) => statuses);

export const setTabStatus = (tabId: string, status: TabStatus): void =>
  useTabStatusStore.getState().setStatus(tabId, status);
export const clearTabStatus = (tabId: string): void => useTabStatusStore.getState().clearStatus(tabId);
