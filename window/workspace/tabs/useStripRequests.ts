import { shownTabOf, useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { useWindowEvent } from "../../kit";
import type { useNewChats } from "./useNewChats";

interface StripActions {
  closeTab: (tabId: string) => void;
  newChat: ReturnType<typeof useNewChats>;
}

/** Handles the commands to close the current tab and to open a new one, in the active pane. */
export function useStripRequests(paneId: string, { closeTab, newChat }: StripActions): void {
  const store = useTabStoreContext();
  const isActivePane = () => usePaneLayoutStore.getState().activePaneId === paneId;
  const shownTab = () => shownTabOf(store.getState(), paneId);
  useWindowEvent("close-current-tab", () => {
    const tab = isActivePane() && shownTab();
    if (tab) closeTab(tab.id);
  });
  useWindowEvent("new-tab", () => {
    if (!isActivePane()) return;
    const groupId = shownTab()?.groupId;
    void newChat(groupId ? { groupId } : { ungrouped: true });
  });
}
