import type { PageArea, Viewport } from "../../contract";

/** A web page that is shown in the window. */
export interface WebView {
  /** Rejects with an error whose `code` is a name such as "ERR_ABORTED". */
  loadURL(url: string): Promise<void>;
  reload(): void;
  goBack(): void;
  goForward(): void;
  getURL(): string;
  getTitle(): string;
  isLoading(): boolean;
  /**
   * Call this before closing the tab. Returns false if the page has asked the user to stay, and they do.
   * `onAsk` must show the page.
   */
  leave(onAsk: () => void): Promise<boolean>;
  getWebContentsId(): number | undefined;
  executeJavaScript(script: string): Promise<unknown>;
  /** a JPEG in base64 */
  capturePage(area: PageArea | undefined, quality: number): Promise<string>;
}

class WebviewRegistry {
  private readonly views = new Map<string, WebView>();
  private readonly viewports = new Map<string, Viewport>();
  private activeTabId?: () => string | null;

  register(tabId: string, view: WebView): void {
    this.views.set(tabId, view);
  }

  /** Pass the `view` that has ended, since the tab may already have registered its next one. */
  unregister(tabId: string, view?: WebView): void {
    if (!view || this.views.get(tabId) === view) this.views.delete(tabId);
  }

  get(tabId: string): WebView | undefined {
    return this.views.get(tabId);
  }

  getAll(): Map<string, WebView> {
    return new Map(this.views);
  }

  getActive(): WebView | undefined {
    return this.views.get(this.activeTabId?.() ?? "");
  }

  setActiveTabIdProvider(provider: () => string | null): void {
    this.activeTabId = provider;
  }

  cacheViewport(tabId: string, viewport: Viewport | null): void {
    if (viewport) this.viewports.set(tabId, viewport);
    else this.viewports.delete(tabId);
  }

  getCachedViewport(tabId: string): Viewport | null {
    return this.viewports.get(tabId) ?? null;
  }
}

export const webviewRegistry = new WebviewRegistry();
