/*
 * Connects one project's tab store to the window for as long as the provider shows it. Rendering
 * picks the store for the path and workspace mode and records it as the mounted one; effects then
 * show its panes, load its saved tabs, publish its actions and listen for requests. When the path
 * or mode leads to another store, the cleanups detach the old one before the new one is attached.
 * Restoring has to finish before pane changes are followed, since the subscription to the layout
 * begins in the restore's success handler.
 */
import { createContext, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from "react";
import { shallow } from "zustand/shallow";
import { hear } from "../../bridge";
import { usePaneLayoutStore, useWorkspaceMode } from "../../core";
import { useShortcut } from "../../keyboard";
import { installBrowserBridge, webviewRegistry } from "../../webViews";
import { hostAPI } from "../hostAPI";
import type { TabStore } from "./access";
import { panesOf } from "./makeTabStore";
import { setMountedKey, tabStoreKeyForPath } from "./mountedKey";
import { publishTabActions } from "./publishedActions";
import { openRequestedBrowserTab, startNewChat } from "./startNewChat";
import { goToAdjacentTab, isInTerminalPanel } from "./tabNavigation";
import { acquireTabStore, ensureTabsRestored, keepHoldingProject } from "./tabStoreCache";

export const TabStoreContext = createContext<TabStore | null>(null);

interface TabProviderProps {
  currentPath: string | null;
  children?: ReactNode;
}

/** Provides the tabs of one project, and handles the window's requests to open new ones. */
export function TabProvider({ currentPath, children }: TabProviderProps) {
  const mode = useWorkspaceMode();
  const store = useMemo(() => acquireTabStore(currentPath, mode), [currentPath, mode]);
  // Set while rendering, before any effect runs, so that the previous project's tabs can't switch the chat.
  setMountedKey(tabStoreKeyForPath(currentPath, mode));

  useHeldProject(currentPath);
  // A layout effect runs before the passive effects below, so show() has been called by the time
  // the restore reads the window's layout.
  useLayoutEffect(() => panesOf(store).show(), [store]);
  useRestoredTabs(store, currentPath);
  useEffect(() => publishStore(store), [store]);
  useEffect(() => listenForRequests(store), [store]);
  useShortcut("nextTab", (event) => !isInTerminalPanel(event) && goToAdjacentTab(store, "next"));
  useShortcut("prevTab", (event) => !isInTerminalPanel(event) && goToAdjacentTab(store, "prev"));

  return <TabStoreContext.Provider value={store}>{children}</TabStoreContext.Provider>;
}

function useHeldProject(currentPath: string | null): void {
  const previous = useRef(currentPath);
  useEffect(() => {
    // On a switch from project A to B, A is handed to keepHoldingProject. On the first run both
    // values are equal, so nothing happens, and a null path is never held.
    if (previous.current && previous.current !== currentPath) keepHoldingProject(previous.current);
    previous.current = currentPath;
  }, [currentPath]);
}

const RESTORE_RETRY_MS = 2000;

/** Loads the saved tabs, then adapts them to every change of the panes. */
function useRestoredTabs(store: TabStore, currentPath: string | null): void {
  useEffect(() => {
    if (!currentPath) return;
    let unsubscribe: (() => void) | undefined;
    let retry: ReturnType<typeof setTimeout> | undefined;
    // A promise can't be cancelled, so a restore that settles after the cleanup checks this flag.
    // Without it, a late success would subscribe a store that nobody unsubscribes any more, and a
    // late failure would keep retrying.
    let isOver = false;
    const restore = () => {
      // The failure handler is the second argument of then, so it covers a failed restore but not
      // an error thrown by followPanes.
      ensureTabsRestored(store).then(followPanes, () => {
        if (!isOver) retry = setTimeout(restore, RESTORE_RETRY_MS);
      });
    };
    const followPanes = () => {
      if (isOver) return;
      let shown = layoutOfWindow();
      store.getState().reconcilePanes();
      unsubscribe = usePaneLayoutStore.subscribe(() => {
        const layout = layoutOfWindow();
        // layoutOfWindow builds a new object on each call, so the two fields are compared instead
        // of the objects. Other changes in the layout store end here and cause no save.
        if (shallow(layout, shown)) return;
        shown = layout;
        store.getState().reconcilePanes();
        void store.getState().saveTabState();
      });
    };
    restore();
    return () => {
      isOver = true;
      clearTimeout(retry);
      unsubscribe?.();
    };
  }, [store, currentPath]);
}

const layoutOfWindow = () => {
  const { rootPane, activePaneId } = usePaneLayoutStore.getState();
  return { rootPane, activePaneId };
};

function publishStore(store: TabStore): () => void {
  const { getState } = store;
  const actions = getState();
  // While the user writes in a chat, the agent's browser tools use the page beside it.
  webviewRegistry.setActiveTabIdProvider(() => {
    const { activeTabId, activeTabIdByPane } = getState();
    const shown = [activeTabId, ...Object.values(activeTabIdByPane)];
    // If chat c1 is active and has no webview, but another pane shows page p1, p1 is found. The
    // active tab comes first, so an active page wins over one beside it.
    return shown.find((id) => id && webviewRegistry.get(id)) ?? null;
  });
  const removeBridge = installBrowserBridge(() => getState().tabs);
  const unpublish = publishTabActions({
    getState,
    addTab: actions.addTab,
    removeTab: actions.removeTab,
    updateTab: actions.updateTab,
    setActiveTabId: actions.setActiveTabId,
    setActiveTabIdForPane: actions.setActiveTabIdForPane,
    handleSelectTab: actions.handleSelectTab,
    saveTabState: actions.saveTabState,
    handleCloseTab: actions.handleCloseTab,
    setCurrentPath: actions.setCurrentPath,
    // Read at the time of the call, because the state captured in actions above keeps the id from
    // when the store was published.
    getActiveTabId: () => getState().activeTabId,
  });
  return () => {
    removeBridge();
    unpublish();
  };
}

function listenForRequests(store: TabStore): () => void {
  const ends = [
    hear("chat:start-new", (request) => void startNewChat(store, request)),
    hear("browser:open-internal-tab", (request) => void openRequestedBrowserTab(store, request)),
    hostAPI().on?.("reopen-closed-tab", () => void store.getState().reopenLastClosedTab()),
  ];
  return () => {
    // An entry is undefined if the host API offers no way to listen, hence the optional call.
    for (const end of ends) end?.();
  };
}
