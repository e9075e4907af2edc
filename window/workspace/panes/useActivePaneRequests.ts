/*
 * Opens files and web pages that window events ask for. Each pane with this hook hears each event,
 * but only the active one passes it to the tab store, so one request isn't handled once per pane.
 */
import { chatOfTab, shownTabOf, useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { useWindowEvent } from "../../kit";

/** Shows requested files and web pages in the active pane. */
export function useActivePaneRequests(paneId: string): void {
  const store = useTabStoreContext();
  const isActive = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  useWindowEvent("vantre-show-monaco-editor", (file) => {
    const { filePath, sourceChatId, planSeed = null, fromInlineFileLink } = file;
    if (isActive)
      void store.getState().handleFileOpened(filePath, sourceChatId, { planSeed, fromInlineFileLink });
  });
  useWindowEvent("vantre-open-browser-tab", ({ url, title, isAlone }) => {
    if (!isActive) return;
    const shown = shownTabOf(store.getState(), paneId);
    // The page is tied to the chat shown at the time of the event, unless it is requested alone or
    // another kind of tab is shown.
    const chatId = shown?.type === "chat" && !isAlone ? chatOfTab(shown) : undefined;
    void store.getState().handleOpenBrowserTab(url, title, chatId);
  });
}
