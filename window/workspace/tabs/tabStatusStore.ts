import { create } from "zustand";
import { usePlansNeedingInput } from "../../taskgraph";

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

/** A chat whose plan waits for the user keeps its mark until they have decided. */
export function useTabStatuses(): TabStatusStore["statuses"] {
  const statuses = useTabStatusStore(({ statuses }) => statuses);
  const waiting = usePlansNeedingInput();
  return new Map([...statuses, ...waiting.map((id) => [id, "attention"] as const)]);
}

export const setTabStatus = (tabId: string, status: TabStatus): void =>
  useTabStatusStore.getState().setStatus(tabId, status);
export const clearTabStatus = (tabId: string): void => useTabStatusStore.getState().clearStatus(tabId);
