/*
 * Builds the tab store of one project in one workspace mode from separate sets of actions. They
 * share one access object, which gives them the current state, a write function tied to the
 * store's panes, and the project and mode. Once the store exists, two subscriptions react to its
 * changes: one follows the active tab, the other saves the layout after it has been restored.
 */
import { create } from "zustand";
import { subscribeWithSelector } from "zustand/middleware";
import type { WorkspaceMode } from "../../../contract";
import { createWrite, type TabAccess, type TabStore } from "./access";
import { createBasicActions, NO_TABS } from "./basicActions";
import { createBrowserTabActions } from "./browserTabActions";
import { followActiveTab, publishChatSwitch } from "./chatSwitches";
import { createCloseActions } from "./closeActions";
import { createFileTabActions } from "./fileTabActions";
import { createGroupActions } from "./groupActions";
import { createLayoutActions } from "./layoutActions";
import { createLinkActions } from "./linkActions";
import { isMountedTabStore } from "./mountedKey";
import { createNewChatActions } from "./newChatActions";
import { createPaneActions } from "./paneActions";
import { createStorePanes, type StorePanes } from "./panesOfStore";
import { createPromoteActions } from "./promoteActions";
import { createReopenActions } from "./reopenActions";
import { createReviewTabActions } from "./reviewTabActions";
import { createSelectActions } from "./selectActions";
import type { TabStoreState } from "./types";

/** Fields that are saved in the layout. Each change of them is saved automatically. */
const SAVED = [
  "tabs",
  "tabGroups",
  "activeTabId",
  "activeTabIdByPane",
  "dockedBrowserTabs",
  "closedTabStack",
] as const satisfies (keyof TabStoreState)[];

/**
 * Weak keys let a store and its panes be collected together once nothing else holds the store.
 */
const panesByStore = new WeakMap<TabStore, StorePanes>();

/**
 * The cast hides a possible undefined: makeTabStore is what fills the map, so pass a store that it
 * made.
 */
export const panesOf = (store: TabStore): StorePanes => panesByStore.get(store) as StorePanes;

export function makeTabStore(projectPath: string | null, workspaceMode: WorkspaceMode = "code"): TabStore {
  const panes = createStorePanes();
  const store: TabStore = create<TabStoreState>()(
    subscribeWithSelector((set, get) => {
      const tabs: TabAccess = {
        get,
        write: createWrite(get, set, panes),
        findTab: (tabId) => (tabId ? get().tabs.find(({ id }) => id === tabId) : undefined),
        panes,
        projectPath,
        workspaceMode,
        // Reads currentPath on each call rather than the projectPath given at creation, so the
        // answer follows a later change of the path.
        isMounted: () => isMountedTabStore(get().currentPath, workspaceMode),
      };
      return {
        ...NO_TABS,
        unsavedFiles: new Set(),
        isWaitingForInitialChat: false,
        currentPath: projectPath,
        workspaceMode,
        tabsRestored: false,

        ...createBasicActions(tabs, (unsavedFiles) => set({ unsavedFiles })),
        ...createLinkActions(tabs),
        ...createGroupActions(tabs),
        ...createPaneActions(tabs),
        ...createLayoutActions(tabs),
        ...createNewChatActions(tabs),
        ...createPromoteActions(tabs),
        ...createSelectActions(tabs),
        ...createCloseActions(tabs),
        ...createReopenActions(tabs),
        ...createFileTabActions(tabs),
        ...createBrowserTabActions(tabs),
        ...createReviewTabActions(tabs),
        _publishChatSwitchEvent: (chatId) => publishChatSwitch(tabs, chatId),
        _followActiveTab: () => followActiveTab(tabs, get().activeTabId),
      };
    }),
  );
  panesByStore.set(store, panes);
  // Runs when the id differs from the previous one, so selecting the active tab again does nothing
  // here.
  store.subscribe(
    ({ activeTabId }) => activeTabId,
    () => store.getState()._followActiveTab(),
  );
  // Fields are compared by reference, so an action must replace an array or object instead of
  // mutating it, or the change isn't saved. For example, two tabs added before the restore are
  // saved when tabsRestored turns true, although no saved field changes at that moment.
  store.subscribe((state, before) => {
    // Tabs that were opened while the layout was loading are saved as soon as it's loaded.
    const hasChanged =
      state.tabsRestored !== before.tabsRestored || SAVED.some((field) => state[field] !== before[field]);
    if (hasChanged && state.tabsRestored && state.currentPath) void state.saveTabState();
  });
  return store;
}
