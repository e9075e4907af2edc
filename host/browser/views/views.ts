import { isViewportInLimits, type Viewport } from "../../../contract";
import type { Caller } from "../../channels";
import { loadableAddress } from "../addresses";
import type { BrowserTabsNeeds } from "../openBrowserTabs";
import type { SharedBrowser } from "../pages/sharedBrowser";
import type { WebPage } from "../pages/webPage";
import { createHandovers } from "./handovers";
import type { UntouchedTabs } from "./untouchedTabs";
import { View } from "./view";

interface Needs extends Omit<BrowserTabsNeeds, "dataDir"> {
  browser: SharedBrowser;
  untouchedTabs: UntouchedTabs;
  isAvailable(): boolean;
}

export type Views = ReturnType<typeof createViews>;

/**
 * A web view shows a web page in a tab of one of Vantre's windows. This object holds the views of all windows. A view
 * ends when its window is closed or reloaded.
 */
export function createViews({ windows, projects, content, browser, untouchedTabs, isAvailable }: Needs) {
  const views = new Map<string, View>();
  /** The sizes that the user or an agent has set for the pages in tabs. A size stays when its tab gets a new view. */
  const viewports = new Map<string, Viewport>();
  /**
   * A tab gets a new view when its window is reloaded, and when it's shown in another pane or beside a chat. Until then,
   * the tab's web page is kept open here, so that the user loses no text typed into it.
   */
  const leftPages = new Map<string, WebPage>();
  const handovers = createHandovers();
  let lastContentsId = 0;

  const viewKey = ({ pageId }: Caller, viewId: string) => `${pageId} ${viewId}`;
  const tabKey = ({ windowId }: Caller, tabId: string) => `${windowId} ${tabId}`;
  const viewsOf = ({ pageId }: Caller) => [...views].filter(([, { needs }]) => needs.owner.pageId === pageId);
  const find = (caller: Caller, viewId: string) => views.get(viewKey(caller, viewId));
  const ofTab = (caller: Caller, tabId: string) =>
    viewsOf(caller).findLast(([, { needs }]) => needs.tabId === tabId)?.[1];
  const viewportOf = (caller: Caller, tabId: string) => viewports.get(tabKey(caller, tabId)) ?? null;

  function leave(tab: string, page?: WebPage): void {
    void leftPages.get(tab)?.close();
    if (page) leftPages.set(tab, page);
    else leftPages.delete(tab);
  }
  function close(key: string): void {
    const view = views.get(key);
    if (view) leave(tabKey(view.needs.owner, view.needs.tabId), view.release());
    views.delete(key);
  }
  windows.onPageGone((page) => {
    for (const [key] of viewsOf(page)) close(key);
  });
  windows.onWindowClosed((windowId) => {
    for (const tab of leftPages.keys()) if (tab.startsWith(`${windowId} `)) leave(tab);
  });
  // A view sends a picture only after the window has reported that the previous one is drawn. This report can
  // get lost if the connection breaks. So after an interruption, the previous picture counts as drawn.
  windows.onPageInterrupted((page) => {
    for (const [, view] of viewsOf(page)) view.drawn();
  });

  /** Gives a tab's page a size of its own. With 0 by 0, the page follows the tab's size again. */
  function setViewport(caller: Caller, tabId: string, { width, height }: Viewport): void {
    if (width === 0 && height === 0) viewports.delete(tabKey(caller, tabId));
    else if (isViewportInLimits({ width, height })) viewports.set(tabKey(caller, tabId), { width, height });
    else return;
    ofTab(caller, tabId)?.fit();
    windows.send(caller, "browser:viewport:changed", { tabId, width, height });
  }

  return {
    handovers,
    find,
    ofTab,
    viewportOf,
    setViewport,
    create(owner: Caller, viewId: string, tabId: string): { contentsId: number } | null {
      // This is checked now, so that the caller gets the error. Otherwise, a wrong id would only cause an error later.
      if (typeof tabId !== "string") throw new Error("A web view needs the id of its tab.");
      if (!isAvailable()) return null;
      close(viewKey(owner, viewId));
      const view = new View({
        owner,
        tabId,
        handovers,
        openPage: browser.openPage,
        takeLeftPage(url) {
          const tab = tabKey(owner, tabId);
          const page = leftPages.get(tab);
          if (page?.navigation.url !== url) leave(tab);
          else if (leftPages.delete(tab)) return page;
          return undefined;
        },
        loadableAddress: (url) => loadableAddress(url, projects.of(owner.windowId)?.folder ?? null, content),
        viewport: () => viewportOf(owner, tabId),
        isUntouched: () => untouchedTabs.has(tabKey(owner, tabId)),
        markUntouched: (isUntouched) => untouchedTabs.mark(tabKey(owner, tabId), isUntouched),
        report: (event) => windows.send(owner, "browser:view:event", { viewId, event }),
        sendPicture: (jpeg) => windows.send(owner, "browser:view:picture", { viewId, jpeg }),
      });
      views.set(viewKey(owner, viewId), view);
      return { contentsId: ++lastContentsId };
    },
    get(caller: Caller, viewId: string): View {
      const view = find(caller, viewId);
      if (!view) throw new Error("There is no such web view.");
      return view;
    },
    close: (caller: Caller, viewId: string) => close(viewKey(caller, viewId)),
    forgetTab(caller: Caller, tabId: string): void {
      viewports.delete(tabKey(caller, tabId));
      leave(tabKey(caller, tabId));
    },
    showing: (page: WebPage) => [...views.values()].find((view) => view.shows(page)),
  };
}
