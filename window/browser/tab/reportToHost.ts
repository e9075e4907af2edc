/*
 * Forwards a web view's events to the host over IPC, each with the tab's id. Event types without a
 * case, such as titles, are dropped here. It must run after the page state has handled the same
 * event, because reporting dom-ready uses up the tab's correlation id.
 */
import type { WebViewEvent } from "../../../contract";
import { takeTabCorrelationId } from "../../chat";
import { LogCategory, logger } from "../../core";
import type { WebView } from "../../webViews";
import { isBlankPage } from "./pageLoad";

const LEVELS = ["verbose", "info", "warning", "error"];

export function reportToHost(tabId: string, view: WebView, event: WebViewEvent): void {
  const { send } = window.hostAPI.ipc;
  switch (event.type) {
    case "did-navigate":
    case "did-navigate-in-page":
      // Blank and error pages aren't reported as navigations.
      if (!isBlankPage(event.url))
        send("browser:bridge:navigation", { tabId, type: event.type, url: event.url });
      return;
    case "load-failed": {
      const { url, code: errorCode, description: errorDescription } = event;
      return send("browser:bridge:navigation", {
        tabId,
        type: "did-fail-load",
        url,
        errorCode,
        errorDescription,
      });
    }
    case "dom-ready":
      send("browser:bridge:navigation", { tabId, type: "dom-ready" });
      // Taking the id removes it, so a later dom-ready doesn't send the same one again.
      return send("browser:bridge:webcontents-ready", {
        tabId,
        webContentsId: view.getWebContentsId(),
        correlationId: takeTabCorrelationId(tabId),
      });
    case "console": {
      const { level, message, line, sourceId } = event;
      // Level 2 becomes "warning"; a number outside the list is sent as text, so 7 becomes "7".
      return send("browser:bridge:console", {
        tabId,
        level: LEVELS[level] ?? String(level),
        message,
        line,
        sourceId,
      });
    }
    case "crashed":
      logger.error(LogCategory.CHAT, "[BrowserTab] Render process gone for tab {}", tabId);
      return send("browser:bridge:tab-crashed", { tabId });
  }
}
