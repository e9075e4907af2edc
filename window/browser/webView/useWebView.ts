import { useEffect, useState } from "react";
import { getCurrentTabStoreActions, isSameProjectPath } from "../../chat";
import { getProjectStoreState, LogCategory, logger } from "../../core";
import { webviewRegistry } from "../../webViews";
import { RemoteWebView } from "./RemoteWebView";

/** Whether the tab's page will be shown again: beside a chat, for example, or in another pane. */
function isTabOpen(tabId: string): boolean {
  const { tabs = [], currentPath } = getCurrentTabStoreActions()?.getState() ?? {};
  const isOfShownProject = isSameProjectPath(currentPath, getProjectStoreState()?.currentProjectPath);
  return isOfShownProject && tabs.some(({ id }) => id === tabId);
}

/**
 * Creates the web view of a tab while the component is mounted. `follow` is called before the first event. Returns
 * "unavailable" if no supported browser is installed.
 */
export function useWebView(
  tabId: string,
  follow: (view: RemoteWebView) => () => void,
): RemoteWebView | "unavailable" | undefined {
  const [shown, setShown] = useState<RemoteWebView | "unavailable">();
  useEffect(() => {
    const view = new RemoteWebView();
    const stopFollowing = follow(view);
    webviewRegistry.register(tabId, view);
    view.open(tabId).then(
      (isOpen) => isOpen || setShown("unavailable"),
      (error) =>
        logger.error(LogCategory.CHAT, "[BrowserTab] No web view for tab {}: {}", tabId, String(error)),
    );
    setShown(view);
    return () => {
      stopFollowing();
      view.close();
      webviewRegistry.unregister(tabId, view);
      if (isTabOpen(tabId)) return;
      webviewRegistry.cacheViewport(tabId, null);
      window.hostAPI.ipc.send("browser:bridge:tab-closed", { tabId });
    };
  }, [tabId, follow]);
  return shown;
}
