import type { TabActions, TabStoreState } from "./types";

/** The tab store of the shown project, for code outside the views. */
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

/** Answers a function that takes the actions back. What was published last stays reachable. */
export function publishTabActions(actions: PublishedTabActions): () => void {
  window.__currentTabStoreActions = actions;
  mounted = actions;
  return () => {
    if (mounted === actions) mounted = null;
  };
}

export const getCurrentTabStoreActions = (): PublishedTabActions | null =>
  window.__currentTabStoreActions ?? null;

/** The actions of the shown tab store; null once its provider is gone. */
export const getMountedTabStoreActions = (): PublishedTabActions | null => mounted;
