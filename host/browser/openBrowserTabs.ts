/**
 * Browser tabs show pictures of pages that run in a headless browser. If a tab held the page itself in an iframe,
 * signing in would fail on some sites.
 */

import { join } from "node:path";
import { findBrowser } from "../chromium/findBrowser";
import type { ContentServer } from "../server/contentServer";
import type { Settings } from "../settings/openSettings";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { createSharedBrowser } from "./pages/sharedBrowser";
import { createAgentPages } from "./tools/agentPages";
import { openUntouchedTabs } from "./views/untouchedTabs";
import { createViews, type Views } from "./views/views";

export interface BrowserTabsNeeds {
  dataDir: string;
  windows: Windows;
  projects: WindowProjects;
  content: ContentServer;
}

export type BrowserTabs = ReturnType<typeof openBrowserTabs>;

export function openBrowserTabs({
  dataDir,
  windows,
  projects,
  content,
  settings,
}: BrowserTabsNeeds & { settings: Settings }) {
  let isInstalled = false;
  // Searches again until a browser is found, so that nobody has to restart Vantre after installing a browser.
  const isAvailable = () => {
    isInstalled ||= findBrowser() !== null;
    return isInstalled;
  };
  const browser = createSharedBrowser({
    profileDir: join(dataDir, "browser-tabs"),
    withoutKeys: content.withoutKeys,
    theme: () => settings.preferences().theme,
    onDownload: (page) => {
      const pageId = page && views.showing(page)?.needs.owner.pageId;
      return (download) => {
        const open = windows.list();
        const window = open.find((window) => window.pageId === pageId) ?? open[0];
        if (window) windows.send(window, "browser:download-ended", download);
      };
    },
  });
  settings.onChange(({ key }) => key === "preferences" && browser.followTheme());
  const untouchedTabs = openUntouchedTabs(join(dataDir, "unworked-tabs.json"));
  const views: Views = createViews({ windows, projects, content, browser, untouchedTabs, isAvailable });
  const agentPages = createAgentPages({ windows, projects, content, browser, views });
  return { windows, content, browser, views, agentPages, isAvailable, close: browser.end };
}
