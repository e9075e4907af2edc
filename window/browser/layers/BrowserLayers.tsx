import { peekTabCorrelationId, useDockedBrowserTabs, useTabStore } from "../../chat";
import { webviewRegistry } from "../../webViews";
import { dockTargetOf, type StayingTabViewProps } from "../../workspace";
import { BrowserTab } from "../tab/BrowserTab";
import styles from "./BrowserLayers.module.css";
import { ChatBrowserSplitPane } from "./ChatBrowserSplitPane";

/**
 * The web pages in one pane of the window, alone or beside their chat. A page is created when it's first
 * shown or when the host requests it, and goes along when its tab is moved to another pane.
 */
export function BrowserLayers({ paneId, tab: shown }: StayingTabViewProps) {
  const tabs = useTabStore(({ getTabsForPane }) => getTabsForPane(paneId));
  const docked = useDockedBrowserTabs();
  const shownId = shown?.type === "chat" ? docked[shown.id] : shown?.id;
  const pages = tabs.filter(
    ({ id, type, url }) =>
      type === "browser" && url && (id === shownId || webviewRegistry.get(id) || peekTabCorrelationId(id)),
  );

  return pages.map((page) => {
    const chatId = Object.keys(docked).find((id) => docked[id] === page.id);
    const isShown = page.id === shownId;
    return (
      <div key={page.id} className={styles.layer} data-hidden={!isShown || undefined} inert={!isShown}>
        {chatId ? (
          <ChatBrowserSplitPane key={chatId} chatId={chatId} paneId={paneId} tab={page} isShown={isShown} />
        ) : (
          <BrowserTab tab={page} isShown={isShown} dockTarget={dockTargetOf(page, tabs)} />
        )}
      </div>
    );
  });
}
