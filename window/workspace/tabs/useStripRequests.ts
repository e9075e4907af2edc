import { useEffect } from "react";
import { shownTabOf, useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { useLatest } from "./useLatest";
import type { useNewChats } from "./useNewChats";

interface StripActions {
  closeTab: (tabId: string) => void;
  newChat: ReturnType<typeof useNewChats>;
}

/** The strip of the active pane answers the program's commands to close the tab and to open a new one. */
export function useStripRequests(paneId: string, actions: StripActions): void {
  const store = useTabStoreContext();
  const latest = useLatest(actions);
  useEffect(() => {
    const onActivePane = (run: () => void) => () => {
      if (usePaneLayoutStore.getState().activePaneId === paneId) run();
    };
    const shownTab = () => shownTabOf(store.getState(), paneId);
    const closeTab = onActivePane(() => {
      const tab = shownTab();
      if (tab) latest.current.closeTab(tab.id);
    });
    const newTab = onActivePane(() => {
      const groupId = shownTab()?.groupId;
      void latest.current.newChat(groupId ? { groupId } : { ungrouped: true });
    });
    window.addEventListener("close-current-tab", closeTab);
    window.addEventListener("new-tab", newTab);
    return () => {
      window.removeEventListener("close-current-tab", closeTab);
      window.removeEventListener("new-tab", newTab);
    };
  }, [store, paneId, latest]);
}
