import { useEffect } from "react";
import type { OpenInEditorEvent } from "../../../contract";
import { chatOfTab, shownTabOf, useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";

/** The active pane answers the window's requests to show a file or a web page. */
export function useActivePaneRequests(paneId: string): void {
  const store = useTabStoreContext();
  const isActive = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  useEffect(() => {
    if (!isActive) return;
    const showFile = ({ detail }: CustomEvent<Partial<OpenInEditorEvent> | null>) => {
      const { filePath, sourceChatId, planSeed = null, fromInlineFileLink } = detail ?? {};
      if (filePath)
        void store.getState().handleFileOpened(filePath, sourceChatId, { planSeed, fromInlineFileLink });
    };
    const showPage = ({ detail }: CustomEvent<{ url?: string; title?: string } | null>) => {
      const shown = shownTabOf(store.getState(), paneId);
      const chatId = shown?.type === "chat" ? chatOfTab(shown) : undefined;
      if (detail?.url) void store.getState().handleOpenBrowserTab(detail.url, detail.title, chatId);
    };
    const listeners = {
      "vantre-show-monaco-editor": showFile as EventListener,
      "vantre-open-browser-tab": showPage as EventListener,
    };
    for (const [name, listener] of Object.entries(listeners)) window.addEventListener(name, listener);
    return () => {
      for (const [name, listener] of Object.entries(listeners)) window.removeEventListener(name, listener);
    };
  }, [store, isActive, paneId]);
}
