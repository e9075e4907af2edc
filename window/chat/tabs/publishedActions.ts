import type { TabActions, TabStoreState } from "./types";

/** Actions of the shown project's tab store, for code outside the views. */
export interface PublishedTabActions
  extends Pick<
    TabActions,
    | "addTab"
    | "removeTab"
    | "updateTab"
    | "setActiveTabId"
    | "setActiveTabIdForPane"
    | "handleSelectTab"
    | "saveTabState"
    | "handleCloseTab"
    | "setCurrentPath"
  > {
  getState(): TabStoreState;
  getActiveTabId(): string | null;
}

declare global {
  interface Window {
    __currentTabStoreActions?: PublishedTabActions;
  }
}

let mounted: PublishedTabActions | null = null;

/** Returns a function that withdraws the actions. `window.__currentTabStoreActions` keeps the latest ones. */
export function publishTabActions(actions: PublishedTabActions): () => void {
  window.__currentTabStoreActions = actions;
  mounted = actions;
  return () => {
    if (mounted === actions) mounted = null;
  };
}

export const getCurrentTabStoreActions = (): PublishedTabActions | null =>
  window.__currentTabStoreActions ?? null;

/** The actions of the shown tab store, or null while no `TabProvider` is mounted. */
export const getMountedTabStoreActions = (): PublishedTabActions | null => mounted;
