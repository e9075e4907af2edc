import { createStore } from "zustand";
import { BLANK_PAGE, ERROR_PAGE, type WebViewEvent } from "../../../contract";
import { LogCategory, logger, pathOfFileUrl } from "../../core";
import { pathBaseName } from "../../files";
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
  /** the text of the address field */
  address: string;
  canGoBack: boolean;
  canGoForward: boolean;
  /** "asked": requested, but the browser hasn't started yet, for example because the old page hangs */
  loading: "none" | "asked" | "running";
}

export interface LoadedView {
  /** `isRequested` is true if the tab store requested the page, not the user */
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

/** The title of a page that has none. */
const nameOf = (url: string): string =>
  pathBaseName(pathOfFileUrl(url) ?? "") || (URL.canParse(url) && new URL(url).host) || url.slice(0, 30);

/** After this time a page is shown even if it hasn't reported that it's loaded. */
const FALLBACK_MS = 10_000;

export type PageLoad = ReturnType<typeof createPageLoad>;

/** The state of a tab's page, updated by the events of its web view. */
export function createPageLoad(url: string, changes: PageChanges) {
  const store = createStore<PageLoadState>(() => ({
    state: url ? "loading" : "idle",
    error: null,
    currentUrl: url,
    address: isBlankPage(url) ? "" : url,
    canGoBack: false,
    canGoForward: false,
    loading: "none",
  }));
  const { getState: get, setState: set } = store;
  let view: LoadedView | undefined;
  /** what the web view loads once it's ready; the user can enter an address before that */
  let pending = { url, isRequested: true };
  /** A web view starts with a blank page, and then loads the tab's page. */
  let shown: "nothing" | "blank page" | "page" = "nothing";
  let lastLoad = 0;
  /** "user" while the user edits the address field, so that the page doesn't overwrite it. */
  let addressOf: "page" | "user" = "page";
  let fallback: ReturnType<typeof setTimeout> | undefined;

  function beginLoading(): void {
    set({ state: "loading" });
    clearTimeout(fallback);
    fallback = setTimeout(endLoading, FALLBACK_MS);
  }

  function endLoading(): void {
    clearTimeout(fallback);
    if (get().state !== "error") set({ state: "loaded" });
  }

  async function load(url: string, isRequested: boolean): Promise<void> {
    const number = ++lastLoad;
    if (get().loading === "none") set({ loading: "asked" });
    try {
      await view?.load(url, isRequested);
    } catch (error) {
      const { code, message } = error as Error & { code?: string };
      if (!isRequested)
        logger.warn(LogCategory.CHAT, "[BrowserTab] navigateTo failed for {}: {}", url, code ?? message);
    }
    if (number !== lastLoad) return;
    // A download or an empty response loads no page, so no event would end the loading state.
    const { currentUrl, error, loading } = get();
    if (loading === "asked") set({ loading: "none" });
    endLoading();
    if (error) return;
    // After a download, the tab's record gets the address of the page that is still shown. Otherwise the
    // download would start again whenever the tab's web view is created.
    if (isRequested && !isBlankPage(currentUrl)) changes.onUrlChange(currentUrl);
    // Needed if the old page is still shown, because the user chose to stay or the response was empty.
    if (addressOf === "page") showPageAddress();
  }

  function showPageAddress(): void {
    const { currentUrl } = get();
    addressOf = "page";
    set({ address: isBlankPage(currentUrl) ? "" : currentUrl });
  }

  function showUrl(url: string): void {
    set({ currentUrl: url, ...(addressOf === "page" && { address: url }) });
    changes.onUrlChange(url);
  }

  function commit(url: string): void {
    if (shown !== "page") view?.clearHistory();
    shown = "page";
    set({ error: null, ...(get().state === "error" && { state: "loaded" }) });
    showUrl(url);
    logger.info(LogCategory.CHAT, "[BrowserTab] Navigated to: {}", url);
  }

  function fail(error: LoadError, url?: string): void {
    set({ state: "error", error });
    if (!url) return;
    if (addressOf === "page") set({ address: url });
    changes.onUrlChange(url);
    changes.onFaviconChange(undefined);
    changes.onTitleChange(nameOf(url));
    logger.error(LogCategory.CHAT, "[BrowserTab] Load failed: {} (code: {})", error.description, error.code);
  }

  function documentReady(): void {
    if (shown !== "nothing") return endLoading();
    shown = "blank page";
    if (!pending.url) endLoading();
    else if (pending.isRequested) request(pending.url);
    else void load(pending.url, false);
  }

  function request(url: string): void {
    pending = { url, isRequested: true };
    if (shown === "nothing") return;
    set({ error: null });
    beginLoading();
    void load(url, true);
  }

  function hear(event: WebViewEvent): void {
    switch (event.type) {
      case "did-navigate":
        return isBlankPage(event.url) ? set({ currentUrl: event.url }) : commit(event.url);
      case "did-navigate-in-page":
        return isBlankPage(event.url) ? set({ currentUrl: event.url }) : showUrl(event.url);
      case "busy":
        return set({ loading: event.isBusy ? "running" : "none" });
      case "history":
        return set({ canGoBack: event.canGoBack, canGoForward: event.canGoForward });
      case "title":
        if (get().error) return;
        // For files without a title, the browser reports the whole address.
        return changes.onTitleChange(
          /^(?:vantre-)?file:/.test(event.title) ? nameOf(get().currentUrl) : event.title,
        );
      case "favicon":
        return changes.onFaviconChange(
          event.favicon?.match(/^(?:https?:|data:image\/)/i) ? event.favicon : undefined,
        );
      case "loading-stopped":
        // Ignores the view's own blank page, which loads before the tab's page.
        return shown === "page" ? endLoading() : undefined;
      case "load-failed":
        return fail({ code: event.code, description: event.description }, event.url);
      case "crashed":
        return fail({ code: 0, description: i18n.t("common:webView.crashed") });
      case "dom-ready":
        return documentReady();
    }
  }

  return {
    store,
    hear,
    /** Connects a web view. Call the returned function when the view is closed. */
    attach(attached: LoadedView): () => void {
      view = attached;
      shown = "nothing";
      return () => clearTimeout(fallback);
    },
    /** Loads a page that the tab store requests. */
    request,
    navigateTo(url: string): void {
      addressOf = "page";
      if (shown === "nothing") pending = { url, isRequested: false };
      else void load(url, false);
    },
    setAddress(address: string): void {
      addressOf = "user";
      set({ address });
    },
    /** The user has left the address field, so the page may update it again. */
    endTyping(): void {
      addressOf = "page";
    },
    showPageAddress,
    goBack: () => view?.goBack(),
    goForward: () => view?.goForward(),
    reload: () => view?.reload(),
    retry(): void {
      beginLoading();
      view?.reload();
    },
  };
}
