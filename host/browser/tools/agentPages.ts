import { randomUUID } from "node:crypto";
import { type OpenBrowserTabRequest, PermissionMode } from "../../../contract";
import type { Actor } from "../../agent/actor";
import { ToolError } from "../../agent/tools/tool";
import type { Caller } from "../../channels";
import { loadableAddress } from "../addresses";
import type { BrowserTabsNeeds } from "../openBrowserTabs";
import type { SharedBrowser } from "../pages/sharedBrowser";
import type { WebPage } from "../pages/webPage";
import type { Views } from "../views/views";
import { siteOf } from "./siteOf";

interface Needs extends Omit<BrowserTabsNeeds, "dataDir"> {
  browser: SharedBrowser;
  views: Views;
}

const WINDOW_ANSWERS_MS = 10_000;

/** Whether the pages that a chat opens may do everything from the start, such as saving downloads. */
export const actsFreely = ({ mode }: Actor): boolean => mode() === PermissionMode.EverythingYes;

/**
 * Agents have tools for working on pages in the browser. This opens pages for them, and finds the page on which the
 * tools of a chat work. Usually a tab shows the page. If no window of Vantre shows the chat, the page has no tab.
 */
export function createAgentPages({ windows, projects, content, browser, views }: Needs) {
  const { handovers } = views;
  /**
   * Usually a chat's tools work on the page in the chat's active tab. This maps the chat's id to the pages on which
   * they work instead: pop-ups, and pages without a tab. They use the last of these pages, which is the newest.
   */
  const followed = new Map<string, WebPage[]>();
  const questions = new Map<string, (result: unknown) => void>();

  /** The window that asked for the chat's reply, as long as it shows the chat's project. */
  const windowOf = ({ page, project }: Actor): Caller | undefined =>
    windows
      .list()
      .find(({ pageId, windowId }) => pageId === page?.pageId && projects.of(windowId)?.id === project.id);

  function askWindow(window: Caller, method: string, ...args: unknown[]): Promise<unknown> {
    const requestId = randomUUID();
    const key = `${window.pageId} ${requestId}`;
    return new Promise((resolve) => {
      questions.set(key, resolve);
      setTimeout(resolve, WINDOW_ANSWERS_MS).unref();
      windows.send(window, "browser:bridge:request", {
        tabId: "",
        method,
        args,
        requestId,
      });
    }).finally(() => questions.delete(key));
  }

  async function pageOfTab(actor: Actor): Promise<WebPage | undefined> {
    const window = windowOf(actor);
    if (!window) return undefined;
    const view = views.ofTab(window, String(await askWindow(window, "resolveActiveTab", actor.chatId)));
    return view?.hasPage() ? view.shownPage() : undefined;
  }

  function follow(chatId: string, page: WebPage): void {
    followed.set(chatId, [...(followed.get(chatId) ?? []), page]);
    // If a page without a tab opens a pop-up, the pop-up has no tab either. `offer` makes sure that it's closed when
    // the agent no longer uses it.
    page.on((event) => {
      if (event.type !== "popup" || views.showing(page)) return;
      const popup = page.popups.get(event.correlationId);
      if (popup) handovers.offer(event.correlationId, popup);
    });
    void page.session.ended.then(() => {
      const left = followed.get(chatId)?.filter((other) => other !== page) ?? [];
      if (left.length > 0) followed.set(chatId, left);
      else followed.delete(chatId);
    });
  }

  async function current(actor: Actor): Promise<WebPage> {
    const page = followed.get(actor.chatId)?.at(-1) ?? (await pageOfTab(actor));
    if (!page) throw new ToolError("No page is open. Open one with OpenBrowserTab.");
    if (page.isGone) throw new ToolError("The page has crashed. Open it again with OpenBrowserTab.");
    handovers.keepLonger(page);
    return page;
  }

  return {
    /** From now on the chat works on this page, until the page closes or the chat opens another. */
    follow,
    takeAnswer: (caller: Caller, { requestId, result }: { requestId: string; result?: unknown }): void =>
      questions.get(`${caller.pageId} ${requestId}`)?.(result),

    current,

    /**
     * A chat must ask the user before it reads a page that the user has opened for themselves. If the current page is
     * such a page, returns its site, and otherwise undefined.
     */
    async foreignSite(actor: Actor): Promise<string | undefined> {
      const page = await current(actor).catch(() => undefined);
      const window = windowOf(actor);
      if (!page || !window || followed.get(actor.chatId)?.includes(page)) return undefined;
      const site = siteOf(page);
      if (page.readable.has(`${actor.chatId} ${site}`)) return undefined;
      const tabId = views.showing(page)?.needs.tabId;
      return (await askWindow(window, "isTabOfChat", tabId, actor.chatId)) === true ? undefined : site;
    },
    /** Whether the user lets the chat act on this site in this page. */
    mayWork: ({ chatId }: Actor, page: WebPage, site: string) => page.workable.has(`${chatId} ${site}`),
    letWork: ({ chatId }: Actor, page: WebPage, site: string) => void page.workable.add(`${chatId} ${site}`),
    async allowSite(actor: Actor, site: string): Promise<void> {
      (await current(actor)).readable.add(`${actor.chatId} ${site}`);
    },

    /**
     * Opens a page for the chat, and a tab for it if a window shows the chat. Throws a `LoadError` if the page doesn't
     * load.
     */
    async open(actor: Actor, request: OpenBrowserTabRequest): Promise<WebPage> {
      const { chatId, project } = actor;
      const address = loadableAddress(request.url, project.folder, content);
      for (const page of followed.get(chatId) ?? []) if (handovers.isUntaken(page)) void page.close();
      followed.delete(chatId);
      const correlationId = randomUUID();
      // A window that shows another project opens the tab later, when it returns to the chat's project.
      const window = windows.list().find(({ pageId }) => pageId === actor.page?.pageId);
      if (window)
        windows.send(window, "browser:open-internal-tab", {
          ...request,
          correlationId,
          sourceChatId: chatId,
          sourceProjectDir: project.folder,
        });
      const claim =
        windowOf(actor) && (await handovers.expect(correlationId, WINDOW_ANSWERS_MS, actsFreely(actor)));
      if (claim) return claim.loading;
      const page = await browser.openPage();
      page.actsFreely = actsFreely(actor);
      handovers.offer(correlationId, page);
      follow(chatId, page);
      await page.load(address);
      return page;
    },
  };
}
