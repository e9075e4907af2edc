import { useLayoutEffect } from "react";
import { activateSessionInStores, chatOfTab, type Tab } from "../../chat";
import { usePaneLayoutStore } from "../../core";

/** Makes the chat of the active pane the window's current chat. */
export function useCurrentSession(paneId: string, tab: Tab | undefined): void {
  const isActive = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  const chatId = chatOfTab(tab);
  useLayoutEffect(() => {
    if (isActive) activateSessionInStores(chatId);
  }, [isActive, chatId]);
}
