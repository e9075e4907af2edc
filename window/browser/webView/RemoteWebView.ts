/*
 * Stands in for a page that runs elsewhere: commands go out over IPC, and events and pictures come
 * back on channels that all views share. `open` subscribes and creates the page, `emit` records
 * address, title and loading state and passes the event on, and `close` undoes both. The getters
 * answer at once from that record, without asking the host. Listeners should be added before
 * `open`, or they can miss the first events.
 */
import {
  BLANK_PAGE,
  type HistoryStep,
  type PageArea,
  type WebViewEvent,
  type WebViewInput,
  type WebViewLayout,
} from "../../../contract";
import { LogCategory, logger } from "../../core";
import type { WebView } from "../../webViews";

/** A web view whose page runs in the host's browser. */
export class RemoteWebView implements WebView {
  /** draws a picture of the page; the host sends the next one when the promise resolves */
  draw: (jpeg: Uint8Array) => Promise<void> = async () => {};
  private readonly id = crypto.randomUUID();
  private readonly ipc = window.hostAPI.ipc;
  private readonly listeners = new Set<(event: WebViewEvent) => void>();
  private readonly stops: (() => void)[] = [];
  private page = { url: BLANK_PAGE, title: "", isLoading: false };
  private contentsId?: number;

  /** Returns false if no supported browser is installed. The view starts with a blank page. */
  async open(tabId: string): Promise<boolean> {
    const { ipc, id } = this;
    // Subscribes before the page is created, so that nothing sent in the meantime is lost. The id
    // picks this view's messages out of those for other views.
    this.stops.push(
      ipc.on("browser:view:event", (_event, { viewId, event }) => viewId === id && this.emit(event)),
      ipc.on("browser:view:picture", (_event, { viewId, jpeg }) => {
        // Reports a failed drawing too, because the host waits for this message and one broken
        // picture would otherwise stop all later ones.
        const drawn = () => ipc.send("browser:view:drawn", id);
        if (viewId === id) this.draw(jpeg).then(drawn, drawn);
      }),
    );
    this.contentsId = (await ipc.invoke("browser:view:create", id, tabId))?.contentsId;
    if (this.contentsId === undefined) return false;
    // Comes after `contentsId` is set, so listeners can already read it through
    // `getWebContentsId`.
    this.emit({ type: "dom-ready" });
    return true;
  }

  close(): void {
    for (const stop of this.stops) stop();
    this.listeners.clear();
    this.ipc.send("browser:view:close", this.id);
  }

  on(listener: (event: WebViewEvent) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  private emit(event: WebViewEvent): void {
    // The record is updated before the listeners run, so a listener that calls `getURL` gets the
    // new address.
    if ("url" in event) this.page.url = event.url;
    if (event.type === "title") this.page.title = event.title;
    if (event.type.startsWith("loading-")) this.page.isLoading = event.type === "loading-started";
    // Goes through a copy, so that a listener added during the round has to wait for the next
    // event.
    for (const listener of [...this.listeners]) listener(event);
  }

  async loadURL(url: string, correlationId?: string): Promise<void> {
    // The host reports a failed load as a result, not as a rejection. It becomes an error that
    // carries the same value as message and `code`.
    const { error } = await this.ipc.invoke("browser:view:load", this.id, url, correlationId);
    if (error) throw Object.assign(new Error(error), { code: error });
  }

  private go(step: HistoryStep): void {
    this.ipc
      .invoke("browser:view:go", this.id, step)
      .catch((error) => logger.warn(LogCategory.CHAT, "[BrowserTab] {} failed: {}", step, String(error)));
  }

  async leave(onAsk: () => void): Promise<boolean> {
    // `onAsk` runs for each dialog that opens while the host decides. The listener is removed
    // whether the call succeeds or fails.
    const stop = this.on((event) => event.type === "dialog" && event.dialog && onAsk());
    // Without the host, there is no page that could object to being closed.
    return this.ipc
      .invoke("browser:view:leave", this.id)
      .catch(() => true)
      .finally(stop);
  }

  /**
   * These are arrow functions so that they keep `this` when passed on alone, as in
   * `onClick={view.reload}`.
   */
  reload = () => this.go("reload");
  goBack = () => this.go("back");
  goForward = () => this.go("forward");
  clearHistory = () => this.go("clear");
  getURL = () => this.page.url;
  getTitle = () => this.page.title;
  isLoading = () => this.page.isLoading;
  getWebContentsId = () => this.contentsId;
  executeJavaScript = (script: string) => this.ipc.invoke("browser:view:evaluate", this.id, script);
  capturePage = (area: PageArea | undefined, quality: number) =>
    this.ipc.invoke("browser:view:capture", this.id, area, quality);
  setLayout = (layout: WebViewLayout) => this.ipc.send("browser:view:layout", this.id, layout);
  send = (input: WebViewInput) => this.ipc.send("browser:view:input", this.id, input);
}
