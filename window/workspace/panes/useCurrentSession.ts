import { useLayoutEffect } from "react";
import { activateSessionInStores, chatOfTab, type Tab } from "../../chat";
import { usePaneLayoutStore } from "../../core";

/** While the pane is the active one, its chat is the one that the rest of the window speaks of. */
export function useCurrentSession(paneId: string, tab: Tab | undefined): void {
  const isActive = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  const chatId = chatOfTab(tab);
  useLayoutEffect(() => {
    if (isActive) activateSessionInStores(chatId);
  }, [isActive, chatId]);
}
