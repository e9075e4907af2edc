import {
  BLANK_PAGE,
  type HistoryStep,
  type Viewport,
  type WebViewEvent,
  type WebViewInput,
  type WebViewLayout,
} from "../../../contract";
import type { Caller } from "../../channels";
import { createPathWatch } from "../../storage/watchPaths";
import { LoadError, localFileOf } from "../addresses";
import { ignoreFailure } from "../pages/ignoreFailure";
import { ABORTED, loadFailure } from "../pages/netErrors";
import type { WebPage } from "../pages/webPage";
import type { Handovers } from "./handovers";
import { type Pictures, streamPictures } from "./pictures";
import { giveInput } from "./userInput";

export interface ViewNeeds {
  owner: Caller;
  tabId: string;
  handovers: Handovers;
  openPage(): Promise<WebPage>;
  /** returns the page that this tab showed before its window was reloaded, if that page is still at `url` */
  takeLeftPage(url: string): WebPage | undefined;
  /** throws a `LoadError` for an address that mustn't be loaded */
  loadableAddress(url: string): string;
  viewport(): Viewport | null;
  /** whether an agent opened the tab's page and the user hasn't used it yet */
  isUntouched(): boolean;
  markUntouched(isUntouched: boolean): void;
  report(event: WebViewEvent): void;
  sendPicture(jpeg: Uint8Array): void;
}

/** At most this many console lines a second are sent to the window, in case a page logs in a loop. */
const CONSOLE_LINES_A_SECOND = 50;

/** Whether the input can change what the user has written in a page. Pointing, scrolling and copying don't. */
const writes = (input: WebViewInput): boolean =>
  input.type === "key"
    ? input.text !== undefined || ["Backspace", "Delete"].includes(input.key)
    : !/^(mouse|copy)/.test(input.type);

/**
 * A browser tab of a window. The host opens the web page in a browser without a screen, sends pictures of it to the
 * window, and passes the user's clicks and keys on to the page. The page is opened when the tab first loads an address.
 */
export class View {
  private page?: WebPage;
  private leavePage = () => {};
  private pictures?: Pictures;
  private layout?: WebViewLayout;
  /** the address that was requested last, until a page begins to load it; then undefined */
  private unloaded?: string;
  private isClosed = false;
  private isLeaving = false;
  private turnForPage: Promise<unknown> = Promise.resolve();
  private turnForInput: Promise<unknown> = Promise.resolve();
  /** The page was in the tab before, so its history doesn't begin with a blank page that has to be cleared. */
  private hasUsersHistory = false;
  private logged = { second: 0, lines: 0 };
  /** Reloads a page whose files have changed, for example because an agent works on them. */
  private readonly fileWatch = createPathWatch(() => {
    if (!this.page?.isWrittenIn) void this.go("reload");
  });

  constructor(readonly needs: ViewNeeds) {}

  shows = (page: WebPage): boolean => this.page === page;
  hasPage = (): boolean => this.page !== undefined;

  shownPage(): WebPage {
    if (!this.page) throw new Error("The tab shows no page.");
    return this.page;
  }

  async load(url: string, correlationId = ""): Promise<{ error?: string }> {
    const { handovers, report } = this.needs;
    const handed = correlationId ? handovers.take(correlationId) : this.needs.takeLeftPage(url);
    this.hasUsersHistory = handed !== undefined && !correlationId;
    if (handed) return this.adopt(handed);
    if (this.page && this.isWritten(this.page, url)) {
      handovers.claim(correlationId, Promise.resolve(this.page));
      return {};
    }
    // Without a `correlationId`, no agent has asked for this load. So the page is the user's, and may save
    // downloads, for example. But after a window was reloaded, its tab may load an agent's page again. If the
    // user hasn't used that page yet, it stays the agent's.
    const isUsers = this.hasPage() || !this.needs.isUntouched();
    const loading = this.navigate(url, handovers.actsFreely(correlationId) ?? isUsers);
    handovers.claim(correlationId, loading);
    try {
      await loading;
      return {};
    } catch (thrown) {
      const error = (thrown as Error).message;
      if (this.unloaded === url && error !== ABORTED) report(loadFailure(url, error));
      return { error };
    }
  }

  /**
   * Whether the page is the project's file at `url` and the user has typed into it. Opening the file again, for example
   * from an agent's reply, must not lose that text. A page that hangs or has crashed is opened anew.
   */
  private isWritten = ({ isWrittenIn, isHung, isGone, navigation }: WebPage, url: string): boolean =>
    isWrittenIn && !isHung && !isGone && navigation.url === url && localFileOf(url) !== undefined;

  private async navigate(url: string, actsFreely: boolean): Promise<WebPage> {
    this.unloaded = url;
    const address = this.needs.loadableAddress(url);
    const page = await this.usablePage();
    if (this.unloaded !== url) throw new LoadError(ABORTED);
    this.unloaded = undefined;
    page.actsFreely = actsFreely;
    this.needs.markUntouched(!actsFreely);
    await page.load(address);
    return page;
  }

  /** Returns the tab's page. If that page is gone or hangs, it's replaced by a new one. */
  private usablePage(): Promise<WebPage> {
    const usable = this.turnForPage.then(async () => {
      if (this.page && (await this.page.canLeave())) return this.page;
      await this.dropPage();
      return this.show(await this.needs.openPage());
    });
    this.turnForPage = usable.catch(() => {});
    return usable;
  }

  async go(step: HistoryStep): Promise<void> {
    const { page } = this;
    if (step === "clear" && this.hasUsersHistory) return;
    if (step === "clear") return ignoreFailure(page?.navigation.go(step) ?? Promise.resolve());
    const url = this.unloaded ?? page?.navigation.url ?? BLANK_PAGE;
    const canGo = !(step === "reload" && this.unloaded) && (await page?.canLeave());
    if (canGo) return void (await page?.navigation.go(step));
    await this.dropPage();
    void this.load(url);
  }

  /** Shows a page that is already open, and reports its state to the window. */
  private adopt(page: WebPage): { error?: string } {
    const { report } = this.needs;
    void this.dropPage();
    this.show(page);
    this.needs.markUntouched(!page.actsFreely);
    const { navigation, title, favicon, questions, isGone } = page;
    report(navigation.failure ?? { type: "did-navigate", url: navigation.url });
    if (title) report({ type: "title", title });
    report({ type: "favicon", favicon });
    report({ type: "dialog", dialog: questions.dialog });
    report({ type: "busy", isBusy: navigation.isBusy });
    if (isGone) report({ type: "closed" });
    navigation.reportHistory();
    return {};
  }

  private show(page: WebPage): WebPage {
    this.page = page;
    this.leavePage = page.on((event) => this.hear(page, event));
    if (this.isClosed) void this.dropPage();
    this.fit();
    void this.watchFiles(page);
    return page;
  }

  private async watchFiles(page: WebPage): Promise<void> {
    const files = await page.files().catch(() => []);
    if (this.shows(page)) await this.fileWatch.set(files);
  }

  private hear(page: WebPage, event: WebViewEvent): void {
    const { handovers, report } = this.needs;
    if (event.type === "popup") {
      const popup = page.popups.get(event.correlationId);
      if (popup) handovers.offer(event.correlationId, popup);
    }
    if (event.type === "loading-stopped") void this.watchFiles(page);
    if (event.type === "closed" && this.isLeaving) return;
    if (event.type !== "console") return report(event);
    const second = Math.floor(Date.now() / 1000);
    if (second !== this.logged.second) this.logged = { second, lines: 0 };
    if (this.logged.lines++ < CONSOLE_LINES_A_SECOND) report(event);
  }

  private async dropPage(): Promise<void> {
    const { page } = this;
    this.leavePage();
    this.page = undefined;
    void this.fileWatch.set([]);
    this.fit();
    if (page?.isHung) this.needs.report({ type: "hung", isHung: false });
    if (page?.questions.dialog) this.needs.report({ type: "dialog", dialog: null });
    await page?.close();
  }

  /**
   * Closes the page. A page can ask the user whether to stay, for example because of unsaved text. If the user stays,
   * the page remains open and this returns false.
   */
  async leave(): Promise<boolean> {
    const { page } = this;
    if (!page) return true;
    this.isLeaving = true;
    const isLeft = await page.leave();
    this.isLeaving = false;
    return isLeft;
  }

  setLayout(layout: WebViewLayout): void {
    this.layout = layout;
    this.fit();
  }

  /** Sets the page's size, and streams pictures of the page while the tab is shown. */
  fit(): void {
    const { page, layout } = this;
    this.pictures?.stop();
    this.pictures = undefined;
    const device = this.needs.viewport() ?? undefined;
    const size = device ?? layout;
    if (!page || !size) return;
    const { zoom = 1, pixelRatio = 1, isShown = false } = layout ?? {};
    const side = (length: number) => Math.max(1, Math.round(length / zoom));
    const shown = { width: side(size.width), height: side(size.height) };
    ignoreFailure(page.resize(shown, zoom * pixelRatio, device));
    if (isShown) this.pictures = streamPictures(page, zoom * pixelRatio > 1, this.needs.sendPicture);
  }

  drawn(): void {
    this.pictures?.drawn();
  }

  input(input: WebViewInput): void {
    const { page } = this;
    if (!page) return;
    if (input.type === "mousePressed" || input.type === "key") {
      page.actFreely();
      this.needs.markUntouched(false);
    }
    if (writes(input)) page.isWrittenIn = true;
    this.pictures?.hurry();
    this.turnForInput = this.turnForInput.then(() => giveInput(page, input)).catch(() => {});
  }

  /**
   * Closes the view. Returns its page, still open, so that the tab's next view can show it. Returns undefined if the page
   * hangs or has crashed.
   */
  release(): WebPage | undefined {
    const page = this.page?.isHung || this.page?.isGone ? undefined : this.page;
    if (page) {
      this.leavePage();
      this.page = undefined;
    }
    this.isClosed = true;
    void this.dropPage();
    return page;
  }
}
