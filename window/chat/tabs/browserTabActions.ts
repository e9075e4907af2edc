/*
 * Opens, reuses and closes the tabs that show web pages. A request from a chat goes to the page
 * docked beside that chat if its webview still exists; otherwise a new tab is created and docked
 * there. A request without a source chat gets a new tab that becomes active. Popups are placed
 * next to their opener and remember it, so that closing one can lead back.
 */
import { BLANK_PAGE, type PlanSeed } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { webviewRegistry } from "../../webViews";
import { hostAPI } from "../hostAPI";
import type { TabAccess } from "./access";
import { setTabCorrelationId } from "./correlationIds";
import { openGroupOfActiveTab } from "./newChatGroup";
import { planFieldsOf, withoutPlanFields } from "./planFields";
import { paneOf, timedId } from "./tabKinds";
import type { Tab, TabActions } from "./types";

export type BrowserTabActions = Pick<TabActions, "handleOpenBrowserTab" | "openPopupTab" | "closePageTab">;

interface PageRequest {
  url: string;
  title?: string;
  source?: string;
  correlationId?: string;
  planSeed: PlanSeed | null;
}

const MAX_TITLE = 30;

/**
 * The title until a better one is known: the host name, or the first 30 characters of text that
 * isn't a valid URL.
 */
const titleOfAddress = (url: string): string =>
  URL.canParse(url) ? new URL(url).hostname : url.slice(0, MAX_TITLE);

/**
 * A failed or unavailable check counts as no plan, so it never keeps the page from opening.
 */
async function detectPlanSeed(url: string): Promise<PlanSeed | null> {
  try {
    return (await hostAPI().ipc?.invoke("browser:detect-plan-seed", url)) ?? null;
  } catch {
    return null;
  }
}

export function createBrowserTabActions(tabs: TabAccess): BrowserTabActions {
  // Reuses the tab under its id. The plan fields of the old page are removed before those of the
  // new one are added, so a page without a plan doesn't inherit them. The token grows by one, from
  // 1 to 2 for instance, so it changes even if the same address is requested again.
  function navigate(tab: Tab, request: PageRequest): void {
    const { url, title, correlationId, planSeed } = request;
    logger.info(LogCategory.CHAT, `TabStore: Navigating existing browser tab ${tab.id} to ${url}`);
    if (correlationId) setTabCorrelationId(tab.id, correlationId);
    const navigated: Tab = {
      ...withoutPlanFields(tab),
      url,
      requestedUrl: url,
      navToken: (tab.navToken ?? 0) + 1,
      title: title || tab.title,
      updatedAt: Date.now(),
      ...planFieldsOf(planSeed),
    };
    tabs.write({ tabs: tabs.get().tabs.map((other) => (other.id === tab.id ? navigated : other)) });
  }

  function prune(tab: Tab, source: string): void {
    logger.warn(
      LogCategory.CHAT,
      `TabStore: Pruning stale browser tab ${tab.id} (webview not registered); creating replacement`,
    );
    tabs.write({ tabs: tabs.get().tabs.filter(({ id }) => id !== tab.id) });
    // The chat's link to the removed tab must go too, before the replacement is docked in its
    // place.
    tabs.get().undockBrowserTab(source);
  }

  async function openNewTab({ url, title, source, correlationId, planSeed }: PageRequest): Promise<string> {
    const id = timedId("browser");
    if (correlationId) setTabCorrelationId(id, correlationId);
    const sourceTab = tabs.findTab(source);
    const paneId = sourceTab ? paneOf(sourceTab) : tabs.panes.activePaneId();
    // A tab opened by a chat joins that chat's group, or none if the chat has no group. The active
    // tab's group matters only without a source.
    const groupId = source ? sourceTab?.groupId : openGroupOfActiveTab(tabs);
    const now = Date.now();
    const tab: Tab = {
      id,
      title: title || titleOfAddress(url),
      type: "browser",
      createdAt: now,
      updatedAt: now,
      isActive: true,
      url,
      requestedUrl: url,
      navToken: 1,
      paneId,
      ...(groupId && { groupId }),
      ...(source && { sourceChatId: source }),
      ...planFieldsOf(planSeed),
    };
    const { tabs: list, activeTabId } = tabs.get();
    // The new tab goes right after its source or the active tab. In a list a, b, c with source b,
    // that is index 2; if neither is found, findIndex gives -1 and the tab goes to the end.
    const neighbour = list.findIndex((other) => other.id === (source ?? activeTabId));
    tabs.write({
      tabs: list.toSpliced(neighbour < 0 ? list.length : neighbour + 1, 0, tab),
      ...(!source && { activeTabId: id }),
    });
    // Docking comes after the write, so the page is already in the tab list when the chat is
    // linked to it.
    if (source) tabs.get().dockBrowserTab(source, id);
    logger.info(LogCategory.CHAT, `TabStore: Created browser tab ${id} for ${url}`);
    // Waits for the current event to end, because scrollToTab looks for the tab's element and does
    // nothing if it hasn't been rendered.
    setTimeout(() => tabs.get().scrollToTab(id));
    return id;
  }

  return {
    openPopupTab: (openerId, correlationId, isInFront) => {
      const opener = tabs.findTab(openerId);
      if (!opener) return;
      const id = timedId("browser");
      setTabCorrelationId(id, correlationId);
      const now = Date.now();
      const tab: Tab = {
        id,
        title: BLANK_PAGE,
        type: "browser",
        createdAt: now,
        updatedAt: now,
        isActive: true,
        url: BLANK_PAGE,
        paneId: paneOf(opener),
        ...(opener.groupId && { groupId: opener.groupId }),
      };
      // The tab has to be in the list before it is made active, since write looks up the active id
      // there. Without isInFront, the popup stays in the background.
      const { tabs: list, setSpawnedByTabId, setActiveTabId } = tabs.get();
      tabs.write({ tabs: list.toSpliced(list.indexOf(opener) + 1, 0, tab) });
      setSpawnedByTabId(id, openerId);
      if (isInFront) setActiveTabId(id);
    },
    closePageTab: (tabId) => {
      // Selects the tab to return to before the popup is closed, and only if the popup is active.
      // If the opener is a page docked beside a chat, that chat is selected, otherwise the opener
      // itself. A popup whose opener is gone is just closed.
      const { activeTabId, spawnedByTabId, dockedBrowserTabs, setActiveTabId, handleCloseTab } = tabs.get();
      const opener = tabs.findTab(spawnedByTabId[tabId]);
      if (opener && activeTabId === tabId)
        setActiveTabId(
          Object.keys(dockedBrowserTabs).find((id) => dockedBrowserTabs[id] === opener.id) ?? opener.id,
        );
      void handleCloseTab(tabId);
    },
    // Resolves to the new tab's id, or to undefined if an existing page was navigated or an error
    // was logged. The plan check may take a while, so the docked page is looked up after it, from
    // the state of that moment.
    handleOpenBrowserTab: async (url, title, sourceChatId, correlationId, planSeed) => {
      try {
        const request: PageRequest = {
          url,
          title: title ?? undefined,
          source: sourceChatId ?? undefined,
          correlationId: correlationId ?? undefined,
          planSeed: planSeed ?? (await detectPlanSeed(url)),
        };
        logger.info(LogCategory.CHAT, `TabStore: Opening browser tab for ${url}`);
        const { source } = request;
        // A page that the user has moved to a tab of its own is left to them. They may have filled in a form there.
        const docked = source && tabs.findTab(tabs.get().dockedBrowserTabs[source]);
        if (source && docked) {
          if (webviewRegistry.get(docked.id)) {
            navigate(docked, request);
            return undefined;
          }
          prune(docked, source);
        }
        // The await keeps a rejection inside this try, so that it is logged here instead of
        // reaching the caller.
        return await openNewTab(request);
      } catch (error) {
        logger.error(
          LogCategory.CHAT,
          `TabStore: Error opening browser tab for ${url}: {}`,
          error instanceof Error ? (error.stack ?? error.message) : String(error),
        );
        return undefined;
      }
    },
  };
}
