import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import {
  BLANK_PAGE,
  isHandheld,
  type PageArea,
  type Theme,
  type Viewport,
  type WebViewEvent,
} from "../../../contract";
import { endsInTime } from "../../async/endsInTime";
import type { Session } from "../../chromium/protocol";
import type { Chromium } from "../../chromium/startChromium";
import { LoadError, localFileOf } from "../addresses";
import { ConsoleLog } from "./consoleLog";
import { guardDocuments, isOfThisMachine } from "./guardDocuments";
import type { HiddenPage } from "./hiddenPage";
import { ignoreFailure } from "./ignoreFailure";
import { loadIcon } from "./loadIcon";
import { Navigation } from "./navigation";
import { ABORTED, errorName } from "./netErrors";
import { PageQuestions } from "./pageQuestions";
import { type PageReport, watchPage } from "./pageWatcher";
import { Shutter } from "./shutter";
import type { SignIns } from "./signIns";

export interface SharedParts {
  chromium: Chromium;
  hiddenPage: HiddenPage;
  userAgent: string;
  /** a folder for uploads and unfinished downloads */
  transfers: string;
  /** removes the secret keys that the addresses of local files contain */
  withoutKeys(text: string): string;
  theme(): Theme;
  signIns: SignIns;
  /**
   * Set when the user or an agent has opened a link in a new tab: `page` is the page with the link. It's noted here
   * because the browser doesn't say which page such a tab comes from. `isBehind` is true if the new tab should stay in
   * the background.
   */
  linkOpener?: { page: WebPage; isBehind: boolean };
}

const DEFAULT_SIZE: Viewport = { width: 1280, height: 800 };
/** The longest wait for a page to load. Some pages never finish loading, but can be used anyway. */
const LOAD_WAIT_MS = 15_000;
/** A page that doesn't respond for this long counts as hanging. */
export const HUNG_MS = 5000;
const PULSE_MS = 500;
const LEAVE_MS = 2000;

/**
 * A web page in the browser that all tabs share. One of Vantre's tabs may show the page, or none. Vantre
 * controls the page through sessions, which are connections in the DevTools protocol.
 */
export class WebPage {
  readonly ready: Promise<unknown>;
  readonly navigation: Navigation;
  readonly questions: PageQuestions;
  readonly console = new ConsoleLog((line) => this.emit({ type: "console", ...line }));
  readonly shutter = new Shutter();
  /** Maps the id of each frame that shows another site to the frame's own session. */
  readonly frames = new Map<string, Session>();
  /**
   * The pages that this page has opened in new tabs or windows. Each has an id, with which one of Vantre's tabs can ask
   * to show it.
   */
  readonly popups = new Map<string, WebPage>();
  /** the ids of all frames in the page, even if they have no session of their own */
  readonly frameIds = new Set<string>();
  /**
   * Whether the page may do everything that pages can do, such as saving downloads. A page that an agent has opened may
   * only do so after the user has used the page or allowed an action in it.
   */
  actsFreely = true;
  /** the address that was last passed to `load`; a pop-up takes it over from the page that opened it */
  private opened = "";
  private isOfThisMachine = false;
  title = "";
  favicon: string | null = null;
  /** in CSS pixels */
  size = DEFAULT_SIZE;
  /** Whether the page is shown as on a phone or tablet. */
  isHandheld = false;
  /**
   * The page's zoom. It's less than 1 if the page is shown as on a phone, but isn't made for phones and was shrunk to
   * fit.
   */
  scale = 1;
  /** Which chats may act on which sites in this page, as "<chat's id> <site>". */
  workable = new Set<string>();
  /** Like `workable`, for chats that may read a page which the user has opened. */
  readonly readable = new Set<string>();
  /** Whether the user has typed into the present document. A reload would lose that text. */
  isWrittenIn = false;
  isHung = false;
  /** The page was closed or has crashed. */
  isGone = false;
  /**
   * When the user opens a select box, or gets suggestions in a text field, the page reports the options. This function
   * then chooses the option with the given index.
   */
  chooseOption: (index: number) => void = () => {};
  /** A new page can report its title and icon before the browser has told its address. These reports wait here. */
  private earlyReports: PageReport[] = [];
  private isLoadWatched = false;
  private readonly listeners = new Set<(event: WebViewEvent) => void>();

  constructor(
    readonly session: Session,
    readonly targetId: string,
    readonly shared: SharedParts,
  ) {
    const emit = (event: WebViewEvent) => this.emit(event);
    this.navigation = new Navigation(session, targetId, emit, shared.withoutKeys);
    this.questions = new PageQuestions(shared, emit);
    session.on("Inspector.targetCrashed", () => this.end("crashed"));
    // The session ends when the page is closed, or when the whole browser has crashed. Only a crashed browser
    // doesn't respond.
    void session.ended.then(() =>
      shared.chromium.send("Browser.getVersion").then(
        () => this.end("closed"),
        () => this.end("crashed"),
      ),
    );
    this.ready = Promise.allSettled([
      this.follow(session),
      session.send("Inspector.enable"),
      session.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
      this.resize(),
    ])
      // This command is sent last. Otherwise some browsers would lose a tab that was opened by a link.
      .then(() => session.send("Emulation.setFocusEmulationEnabled", { enabled: true }))
      .catch(() => {});
  }

  /** Sets up the session of the page. Calls itself for the session of each frame that has one. */
  private follow(session: Session): Promise<unknown> {
    this.console.follow(session);
    guardDocuments(
      session,
      () => !this.actsFreely && !this.isOfThisMachine,
      (url, frameId) => this.isForbidden(url, frameId),
    );
    session.on("Page.frameAttached", ({ frameId }) => void this.frameIds.add(frameId));
    session.on("Page.frameDetached", ({ frameId, reason }) => {
      if (reason === "remove") this.frameIds.delete(frameId);
    });
    session.on("Page.frameRequestedNavigation", ({ disposition }) => {
      if (disposition === "newTab" || disposition === "newWindow")
        this.shared.linkOpener = { page: this, isBehind: disposition === "newTab" };
    });
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, type } }) => {
      const inner = this.shared.chromium.session(sessionId);
      if (type === "iframe") {
        this.frames.set(targetId, inner);
        void inner.ended.then(() => this.frames.get(targetId) === inner && this.frames.delete(targetId));
        void this.follow(inner);
      }
      ignoreFailure(inner.send("Runtime.runIfWaitingForDebugger"));
    });
    return Promise.allSettled([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Log.enable"),
      session.send("Emulation.setUserAgentOverride", { userAgent: this.shared.userAgent }),
      this.takeTheme(session),
      session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      this.questions.follow(session),
      watchPage(session, (report, run) => this.hear(report, run)),
    ]);
  }

  /**
   * Agents must ask before they open a page on which the user is signed in. So if an agent has opened this page, the
   * page mustn't lead on to such a site.
   */
  private async isForbidden(url: string, frameId: string): Promise<boolean> {
    const { signIns } = this.shared;
    if (frameId !== this.targetId) return false;
    if (!this.actsFreely) return signIns.leadsToSignedInSite(this.opened, url);
    signIns.noteUserVisit(url);
    return false;
  }

  /** Called when the user uses the page or allows an action in it. */
  actFreely(): void {
    this.actsFreely = true;
    this.shared.signIns.noteUserVisit(this.navigation.url);
  }

  private takeTheme(session: Session): Promise<unknown> {
    const scheme = { name: "prefers-color-scheme", value: this.shared.theme() };
    return session.send("Emulation.setEmulatedMedia", { features: [scheme] });
  }

  followTheme(): void {
    for (const session of [this.session, ...this.frames.values()]) ignoreFailure(this.takeTheme(session));
  }

  private hear(report: PageReport, run: (script: string) => void): void {
    if (report.type === "filled-in") {
      // A file's page can store nothing. So it asks before it's left, as the user's text would be lost.
      if (this.isWrittenIn && localFileOf(this.navigation.url))
        run("onbeforeunload = (event) => event.preventDefault()");
      return;
    }
    if (report.type === "select" || report.type === "suggestions")
      this.chooseOption = (index) => run(`chooseOption(${Number(index)})`);
    if (report.type !== "title" && report.type !== "icon") return this.emit(report);
    const { url, failure } = this.navigation;
    if (url === BLANK_PAGE) this.earlyReports = [...this.earlyReports.slice(-1), report];
    if (failure || url === BLANK_PAGE) return;
    if (report.type === "title") {
      this.title =
        this.shared.withoutKeys(report.title) || url.replace(/^https?:\/\/|\/$/g, "").slice(0, 100);
      return this.emit({ type: "title", title: this.title });
    }
    void loadIcon(this.session, this.targetId, report.address)
      .catch(() => null)
      .then((favicon) => {
        this.favicon = favicon;
        this.emit({ type: "favicon", favicon });
      });
  }

  on(listener: (event: WebViewEvent) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  emit(event: WebViewEvent): void {
    if (event.type === "did-navigate") {
      this.title = "";
      this.isWrittenIn = false;
      this.console.markNavigation();
      void this.watchLoad();
    }
    for (const listener of [...this.listeners]) listener(event);
  }

  addPopup(popup: WebPage, isBehind = false): void {
    void popup.catchUp();
    popup.actsFreely = this.actsFreely;
    popup.workable = this.workable;
    popup.isOfThisMachine = this.isOfThisMachine;
    popup.opened = this.opened;
    const correlationId = randomUUID();
    this.popups.set(correlationId, popup);
    void popup.session.ended.then(() => this.popups.delete(correlationId));
    this.emit({ type: "popup", correlationId, isBehind });
  }

  /** `device` is the size of a device that the user or agent chose. */
  async resize(
    { width, height }: Viewport = DEFAULT_SIZE,
    deviceScaleFactor = 1,
    device?: Viewport,
  ): Promise<void> {
    const isNewWidth = width !== this.size.width;
    this.size = { width, height };
    const mobile = device !== undefined && isHandheld(device);
    if (!mobile) this.scale = 1;
    const metrics = { width, height, deviceScaleFactor };
    const take = (mobile: boolean) =>
      this.session.send("Emulation.setDeviceMetricsOverride", { ...metrics, mobile });
    // A phone that gets wider magnifies the page, so the page first gets the new width as on a computer.
    const resizing = mobile && isNewWidth ? [take(false), take(true)] : [take(mobile)];
    if (mobile !== this.isHandheld)
      resizing.push(
        this.session.send("Emulation.setTouchEmulationEnabled", {
          enabled: mobile,
          ...(mobile && { maxTouchPoints: 5 }),
        }),
      );
    this.isHandheld = mobile;
    await Promise.all(resizing);
  }

  private async catchUp(): Promise<void> {
    await this.ready;
    const wasMissed = await this.navigation.catchUp().catch(() => false);
    // If the page had navigated before Vantre listened to it, the early reports are about its present
    // document. Otherwise they are about the blank page that it showed first, and are dropped.
    if (wasMissed) for (const report of this.earlyReports) this.hear(report, () => {});
    this.earlyReports = [];
  }

  /**
   * Loads an address in this page. Throws a `LoadError` if that fails. If the old document asks the user whether they
   * really want to leave, this returns before they have answered.
   */
  async load(address: string): Promise<void> {
    await this.questions.answer({ accept: false });
    this.isOfThisMachine = await isOfThisMachine(address);
    this.opened = address;
    const navigating = this.session.send("Page.navigate", { url: address });
    await this.until(() => this.asksToStay(), navigating);
    if (this.asksToStay()) return;
    const { errorText } = await navigating;
    const error = errorText && errorName(errorText);
    if (error !== ABORTED) await this.loaded();
    if (error) throw new LoadError(error);
  }

  /** Waits until the page has loaded or asks the user something. */
  async loaded(): Promise<void> {
    const isOver = () => !this.navigation.isLoading || this.isGone || this.questions.dialog !== null;
    if (!isOver()) await this.until(isOver, sleep(LOAD_WAIT_MS, undefined, { ref: false }));
  }

  asksToStay = (): boolean => this.questions.dialog?.kind === "beforeunload";

  /** Waits until `holds` returns true, or until `limit` settles. `holds` is called after each event of the page. */
  private async until(holds: () => boolean, limit: Promise<unknown>): Promise<void> {
    let stop = () => {};
    const held = new Promise<void>((resolve) => {
      stop = this.on(() => holds() && resolve());
    });
    await Promise.race([held, limit]).finally(stop);
  }

  /** The files of this machine that the page was loaded from, with its styles, scripts and pictures. */
  async files(): Promise<string[]> {
    const { frame, resources } = (await this.session.send("Page.getResourceTree")).frameTree;
    return [frame, ...resources].flatMap(({ url }) => localFileOf(this.shared.withoutKeys(url))?.path ?? []);
  }

  /** Checks whether the page hangs while it loads. */
  private async watchLoad(): Promise<void> {
    if (this.isLoadWatched) return;
    this.isLoadWatched = true;
    while (this.navigation.isLoading && !this.isGone) {
      await sleep(PULSE_MS, undefined, { ref: false });
      const pulse = this.pulse();
      await Promise.allSettled([pulse, this.expectAnswer(pulse)]);
    }
    this.isLoadWatched = false;
  }

  /** Resolves as soon as no script keeps the page busy. */
  pulse = (): Promise<unknown> => this.session.send("Runtime.evaluate", { expression: "0" });

  /**
   * Called before the page is sent to another address. Closes an open dialog and stops a running load, since both would
   * keep the page where it is. Returns false if the page hangs or is gone.
   */
  async canLeave(): Promise<boolean> {
    if (this.isGone || this.isHung) return false;
    await this.questions.answer({ accept: false });
    if (this.navigation.isLoading) ignoreFailure(this.session.send("Page.stopLoading"));
    return endsInTime(this.pulse(), HUNG_MS);
  }

  /**
   * Waits for the page's answer to `command`. If that takes too long, reports that the page hangs, and later that it
   * responds again.
   */
  async expectAnswer(command: Promise<unknown>): Promise<void> {
    if ((await endsInTime(command, HUNG_MS)) || this.isHung) return;
    if (this.questions.dialog || this.navigation.awaitsServer || this.isGone) return;
    this.setHung(true);
    await command.catch(() => {});
    this.setHung(false);
  }

  private setHung(isHung: boolean): void {
    this.isHung = isHung;
    this.emit({ type: "hung", isHung });
  }

  /** Takes a picture of the visible page, or of an area of it, as a JPEG in base64. */
  async capture(area?: PageArea, quality = 80): Promise<string> {
    const scroll = area && (await this.session.send("Page.getLayoutMetrics")).cssVisualViewport;
    const { scale } = this;
    const clip = scroll && {
      x: area.x / scale + scroll.pageX,
      y: area.y / scale + scroll.pageY,
      width: area.width / scale,
      height: area.height / scale,
      scale,
    };
    const take = () => this.session.send("Page.captureScreenshot", { format: "jpeg", quality, clip });
    return (await this.shutter.take(take)).data;
  }

  /**
   * Closes the page as if the user had closed its tab. The page may then ask whether they really want to leave. Returns
   * false if they want to stay.
   */
  async leave(): Promise<boolean> {
    if (this.isGone || this.isHung) return true;
    await this.questions.answer({ accept: false });
    let stop = () => {};
    const stays = new Promise<boolean>((resolve) => {
      stop = this.session.on("Page.javascriptDialogClosed", ({ result }) => result || resolve(false));
    });
    const closed = this.session.ended.then(() => true);
    ignoreFailure(this.session.send("Page.close"));
    // If the page is too busy to ask this question in time, it is closed anyway.
    const isBusy = sleep(LEAVE_MS, undefined, { ref: false }).then(() => (this.asksToStay() ? stays : true));
    return Promise.race([closed, stays, isBusy]).finally(stop);
  }

  private end(type: "crashed" | "closed"): void {
    if (this.isGone) return;
    this.isGone = true;
    this.questions.forgetDialog();
    this.emit({ type });
    if (type === "crashed") void this.close();
  }

  async close(): Promise<void> {
    await this.shared.chromium.send("Target.closeTarget", { targetId: this.targetId }).catch(() => {});
    await this.session.ended;
  }
}
