import { create } from "zustand";
import { useActiveTabIdByPane, useTabs } from "../../chat";
import { appStorage } from "../../core";
import { useChatsBehindPlans, usePlansNeedingInput } from "../../taskgraph";
import { chatsThatShow, useOpenRequests } from "../../transcript";

/** What has happened in a chat while the user wasn't looking at it. */
export type TabStatus = "attention" | "done" | "error";

interface TabStatusStore {
  /** by tab id */
  statuses: ReadonlyMap<string, TabStatus>;
  setStatus(tabId: string, status: TabStatus): void;
  clearStatus(tabId: string): void;
}

const STORED = "tabStatuses";

export const useTabStatusStore = create<TabStatusStore>()((set, get) => ({
  statuses: new Map(appStorage.getItem<[string, TabStatus][]>(STORED)),
  setStatus: (tabId, status) => set({ statuses: new Map(get().statuses).set(tabId, status) }),
  clearStatus: (tabId) => {
    const statuses = new Map(get().statuses);
    if (statuses.delete(tabId)) set({ statuses });
  },
}));

// An answer that the user hasn't seen stays marked after a restart.
useTabStatusStore.subscribe(({ statuses }) => appStorage.setItem(STORED, [...statuses]));

/**
 * The status of each tab. A chat whose question no pane shows stays marked until the user has answered. Mission control
 * hides the questions of its chat, and a page that covers the panes hides all of them.
 */
export function useTabStatuses(areTabsCovered = false): TabStatusStore["statuses"] {
  const statuses = useTabStatusStore(({ statuses }) => statuses);
  const open = new Set(useTabs().map(({ id }) => id));
  const covered = useChatsBehindPlans();
  const inFront = new Set(Object.values(useActiveTabIdByPane()));
  const asking = useOpenRequests().flatMap((request) => {
    const ids = chatsThatShow(request);
    const tabs = ids.filter((id) => open.has(id));
    if (!areTabsCovered && tabs.some((id) => inFront.has(id) && !covered.includes(id))) return [];
    // A chat of another project has no tab here, but the studio lists it.
    return (tabs.length > 0 ? tabs : ids).slice(-1);
  });
  const waiting = [...usePlansNeedingInput(), ...asking];
  return new Map([...statuses, ...waiting.map((id) => [id, "attention"] as const)]);
}

export const setTabStatus = (tabId: string, status: TabStatus): void =>
  useTabStatusStore.getState().setStatus(tabId, status);
export const clearTabStatus = (tabId: string): void => useTabStatusStore.getState().clearStatus(tabId);
