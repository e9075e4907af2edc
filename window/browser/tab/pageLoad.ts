import { createStore } from "zustand";
import { BLANK_PAGE, ERROR_PAGE, type WebViewEvent } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";

type BrowserLoadState = "idle" | "loading" | "loaded" | "error";

export interface LoadError {
  code: number;
  description: string;
}

export interface PageLoadState {
  state: BrowserLoadState;
  error: LoadError | null;
  currentUrl: string;
  /** what stands in the address field */
  address: string;
  canGoBack: boolean;
  canGoForward: boolean;
  /** it loads, or waits for a server */
  isBusy: boolean;
}

export interface LoadedView {
  /** `isRequested` for what the tab store asked for, and not the user */
  load(url: string, isRequested: boolean): Promise<void>;
  reload(): void;
  goBack(): void;
  goForward(): void;
  clearHistory(): void;
}

export interface PageChanges {
  onUrlChange(url: string): void;
  onTitleChange(title: string): void;
  onFaviconChange(favicon: string | undefined): void;
}

export const isBlankPage = (url: string): boolean => !url || url === BLANK_PAGE || url.startsWith(ERROR_PAGE);

/** A page that never says it has loaded is uncovered after this. */
const FALLBACK_MS = 10_000;

export type PageLoad = ReturnType<typeof createPageLoad>;

/** The state of a tab's page, from the events of its web view. */
export function createPageLoad(url: string, changes: PageChanges) {
  const store = createStore<PageLoadState>(() => ({
    state: url ? "loading" : "idle",
    error: null,
    currentUrl: url,
    address: isBlankPage(url) ? "" : url,
    canGoBack: false,
    canGoForward: false,
    isBusy: false,
  }));
  const { getState: get, setState: set } = store;
  let view: LoadedView | undefined;
  let pendingUrl = url;
  /** of the page with which the view begins */
  let firstLoad: "awaited" | "running" | "over" = "awaited";
  let isOverlaySuppressed = false;
  let isHistoryCleared = false;
  let isHistoryNavigation = false;
  let hasFailed = false;
  let loads = 0;
  /** The browser tells of a load when it begins it, which a page that hangs delays. */
  let isAsked = false;
  let isReportedBusy = false;
  /** The address in the field is the user's, until it's sent. */
  let isTyping = false;
  let fallback: ReturnType<typeof setTimeout> | undefined;

  function beginLoading(): void {
    set({ state: "loading", error: null });
    clearTimeout(fallback);
    fallback = setTimeout(endLoading, FALLBACK_MS);
  }

  function endLoading(): void {
    clearTimeout(fallback);
    if (get().state !== "error") set({ state: "loaded" });
  }

  async function load(url: string, isRequested: boolean): Promise<void> {
    const number = ++loads;
    isAsked = true;
    showBusy();
    try {
      await view?.load(url, isRequested);
    } catch (error) {
      const { code, message } = error as Error & { code?: string };
      if (!isRequested)
        logger.warn(LogCategory.CHAT, "[BrowserTab] navigateTo failed for {}: {}", url, code ?? message);
    }
    // A download or an empty answer commits no page, so no event would end the wait.
    if (number !== loads) return;
    isAsked = false;
    showBusy();
    // The tab's record already names what was asked for, and would fetch a download again with each new view.
    const { currentUrl } = get();
    if (isRequested && !hasFailed && !isBlankPage(currentUrl)) changes.onUrlChange(currentUrl);
    endFirstLoad();
    endLoading();
    // The user stayed, or the answer was empty.
    if (!hasFailed && !isTyping) showPageAddress();
  }

  function endFirstLoad(): void {
    if (firstLoad === "running") firstLoad = "over";
  }

  const showBusy = () => set({ isBusy: isAsked || isReportedBusy });

  function showPageAddress(): void {
    const { currentUrl } = get();
    isTyping = false;
    set({ address: isBlankPage(currentUrl) ? "" : currentUrl });
  }

  function showUrl(url: string): void {
    set({ currentUrl: url, ...(!isTyping && { address: url }) });
    changes.onUrlChange(url);
  }

  function commit(url: string): void {
    if (!isHistoryCleared) view?.clearHistory();
    isHistoryCleared = true;
    hasFailed = false;
    endFirstLoad();
    if (!isHistoryNavigation) isOverlaySuppressed = false;
    isHistoryNavigation = false;
    if (get().state === "error") set({ state: "loaded", error: null });
    showUrl(url);
    logger.info(LogCategory.CHAT, "[BrowserTab] Navigated to: {}", url);
  }

  function fail(error: LoadError, url?: string): void {
    hasFailed = true;
    set({ state: "error", error });
    if (!url) return;
    set({ address: url });
    changes.onUrlChange(url);
    changes.onFaviconChange(undefined);
    changes.onTitleChange((URL.canParse(url) && new URL(url).host) || url.slice(0, 30));
    logger.error(LogCategory.CHAT, "[BrowserTab] Load failed: {} (code: {})", error.description, error.code);
  }

  function documentReady(): void {
    if (firstLoad !== "awaited" || !pendingUrl) {
      isOverlaySuppressed = true;
      return endLoading();
    }
    firstLoad = "running";
    isOverlaySuppressed = false;
    void load(pendingUrl, true);
  }

  function hear(event: WebViewEvent): void {
    switch (event.type) {
      case "did-navigate":
        return isBlankPage(event.url) ? set({ currentUrl: event.url }) : commit(event.url);
      case "did-navigate-in-page":
        return isBlankPage(event.url) ? set({ currentUrl: event.url }) : showUrl(event.url);
      case "busy":
        isReportedBusy = event.isBusy;
        return showBusy();
      case "history":
        return set({ canGoBack: event.canGoBack, canGoForward: event.canGoForward });
      case "title":
        return hasFailed ? undefined : changes.onTitleChange(event.title);
      case "favicon":
        return changes.onFaviconChange(
          event.favicon?.match(/^(?:https?:|data:image\/)/i) ? event.favicon : undefined,
        );
      case "loading-started":
        return isOverlaySuppressed || hasFailed ? undefined : beginLoading();
      case "loading-stopped":
        return firstLoad === "running" ? undefined : endLoading();
      case "load-failed":
        return fail({ code: event.code, description: event.description }, event.url);
      case "crashed":
        return fail({ code: 0, description: i18n.t("common:webView.crashed") });
      case "dom-ready":
        return documentReady();
    }
  }

  function goInHistory(step: "goBack" | "goForward"): void {
    isHistoryNavigation = true;
    view?.[step]();
  }

  return {
    store,
    hear,
    /** Returns the function that lets go of it. */
    attach(attached: LoadedView): () => void {
      view = attached;
      firstLoad = "awaited";
      isHistoryCleared = false;
      return () => clearTimeout(fallback);
    },
    /** what the tab store asks for */
    request(url: string): void {
      pendingUrl = url;
      if (firstLoad === "awaited") return;
      hasFailed = isOverlaySuppressed = false;
      beginLoading();
      void load(url, true);
    },
    navigateTo(url: string): void {
      isTyping = false;
      void load(url, false);
    },
    setAddress(address: string): void {
      isTyping = true;
      set({ address });
    },
    /** The user has turned to something else; the page's next address may take the place of theirs. */
    endTyping(): void {
      isTyping = false;
    },
    showPageAddress,
    goBack: () => goInHistory("goBack"),
    goForward: () => goInHistory("goForward"),
    reload: () => view?.reload(),
    retry(): void {
      beginLoading();
      view?.reload();
    },
  };
}
