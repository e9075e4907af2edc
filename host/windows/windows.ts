import type { EventChannel, Events } from "../../contract";
import { type HostFrame, SocketClose } from "../../contract/wire";
import type { Caller } from "../channels";
import { packParts, type Sendable } from "../channels/packParts";

export interface PageSocket {
  send(frame: Uint8Array[]): void;
  close(code: number, reason: string): void;
}

export type WindowRole = "main" | "dictation" | "routine-executor" | "storage-migration";

export interface Page extends Caller {
  role: WindowRole;
}

type SendableArguments<Values extends unknown[]> = { [At in keyof Values]: Sendable<Values[At]> };

interface ConnectedPage extends Page {
  socket: PageSocket | null;
  /** the messages (frames) to send when the window's page connects again */
  unsent: Uint8Array[][];
  graceTimer?: NodeJS.Timeout;
}

const RECONNECT_GRACE_MS = 5000;
/**
 * Each of Vantre's windows shows a page, and a reload replaces this page. A window counts as open for this long after
 * its page is gone. If the window requests a new page in this time, that page has `LOADING_MS` to load.
 */
const RELOAD_GRACE_MS = 2000;
const LOADING_MS = 30_000;
const BROWSER_CHANGE_MS = 5000;

/**
 * Keeps track of the pages that are connected to the host, and sends messages to them. A window shows one page at a
 * time. When it reloads, the window's id stays the same, but the new page has a new page id.
 *
 * Only pages with the role "main" belong to windows that the user sees. The others are hidden.
 */
export class Windows {
  private readonly pages = new Map<string, ConnectedPage>();
  /**
   * Windows that may load a page soon: new windows, and those that reload or have just lost their page. A window that
   * still has no page when its timer ends counts as closed.
   */
  private readonly expected = new Map<string, { timer: NodeJS.Timeout; hadPage: boolean }>();
  private firstWindow: string | null = null;
  private readonly pageReadyListeners = new Set<(page: Page) => void>();
  private readonly pageGoneListeners = new Set<(page: Page) => void>();
  private readonly pageInterruptedListeners = new Set<(page: Page) => void>();
  private readonly listenListeners: { channel: EventChannel; listener: (page: Page) => unknown }[] = [];
  private readonly windowClosedListeners = new Set<(windowId: string) => void>();

  /** Reserves a window's id while its page is being loaded. A new window has no id yet (null) and gets a free one. */
  expectPage(windowId: string | null): string {
    let number = 1;
    while (!windowId && this.isOpen(String(number))) number++;
    const id = windowId ?? String(number);
    this.expect(id, LOADING_MS, this.expected.get(id)?.hadPage ?? this.hasPage(id));
    return id;
  }

  /**
   * Notes that a window's browser process has ended before it showed the page. The window still counts as open for a
   * few seconds: the first process of some browsers only starts another one, which then loads the page.
   */
  noteBrowserEnd(windowId: string): void {
    if (!this.hasPage(windowId)) this.expect(windowId, BROWSER_CHANGE_MS, true);
  }

  private expect(windowId: string, forMs: number, hadPage: boolean): void {
    clearTimeout(this.expected.get(windowId)?.timer);
    const giveUp = () => {
      this.expected.delete(windowId);
      if (!hadPage || this.isOpen(windowId)) return;
      if (this.firstWindow === windowId) this.firstWindow = null;
      for (const listener of this.windowClosedListeners) listener(windowId);
    };
    this.expected.set(windowId, { timer: setTimeout(giveUp, forMs).unref(), hadPage });
  }

  /** Whether the page is loaded. A page that has lost its connection still counts as loaded for a few seconds. */
  has(pageId: string): boolean {
    return this.pages.has(pageId);
  }

  /** Attaches a page's socket. A new page replaces the other pages of its window. */
  connect(page: Page, socket: PageSocket): void {
    const known = this.pages.get(page.pageId);
    if (known) {
      clearTimeout(known.graceTimer);
      known.socket = socket;
      for (const frame of known.unsent.splice(0)) socket.send(frame);
      return;
    }
    const earlier = [...this.pages.values()].filter(({ windowId }) => windowId === page.windowId);
    const isAlone = this.list().length === 0 && ![...this.expected.values()].some(({ hadPage }) => hadPage);
    if (page.role === "main" && isAlone) this.firstWindow = page.windowId;
    clearTimeout(this.expected.get(page.windowId)?.timer);
    this.expected.delete(page.windowId);
    this.pages.set(page.pageId, { ...page, socket, unsent: [] });
    for (const other of earlier) {
      other.socket?.close(SocketClose.TakenOver, "This window was opened in another page.");
      this.end(other);
    }
    for (const listener of this.pageReadyListeners) listener(page);
  }

  /** Called when a page's socket has closed. If the page didn't say goodbye, it has a few seconds to connect again. */
  disconnect(pageId: string, socket: PageSocket, saidGoodbye: boolean): void {
    const page = this.pages.get(pageId);
    if (page?.socket !== socket) return;
    page.socket = null;
    if (saidGoodbye) this.end(page);
    else {
      page.graceTimer = setTimeout(() => this.end(page), RECONNECT_GRACE_MS).unref();
      for (const listener of this.pageInterruptedListeners) listener(page);
    }
  }

  private end(page: ConnectedPage): void {
    clearTimeout(page.graceTimer);
    this.pages.delete(page.pageId);
    if (page.role === "main" && !this.isOpen(page.windowId))
      this.expect(page.windowId, RELOAD_GRACE_MS, true);
    for (const listener of this.pageGoneListeners) listener(page);
  }

  list(role: WindowRole = "main"): Page[] {
    return [...this.pages.values()].filter((page) => page.role === role);
  }

  areAllClosed(): boolean {
    return this.list().length === 0 && this.expected.size === 0;
  }

  /** Whether the window is open or is loading its page. */
  isOpen(windowId: string): boolean {
    return this.expected.has(windowId) || this.hasPage(windowId);
  }

  private hasPage(windowId: string): boolean {
    return this.list().some((page) => page.windowId === windowId);
  }

  /** Whether no other window was open when this one opened. */
  isFirst(windowId: string): boolean {
    return this.firstWindow === windowId;
  }

  onPageReady(listener: (page: Page) => void): () => void {
    this.pageReadyListeners.add(listener);
    return () => this.pageReadyListeners.delete(listener);
  }

  /**
   * Calls the listener when a page begins to listen to the event. The listener can then send what the page has missed.
   */
  onListen(channel: EventChannel, listener: (page: Page) => unknown): void {
    this.listenListeners.push({ channel, listener });
  }

  listens(caller: Caller, channel: string): void {
    const page = this.pages.get(caller.pageId);
    if (!page) return;
    for (const wanted of this.listenListeners) if (wanted.channel === channel) wanted.listener(page);
  }

  /** Calls the listener when a page was closed or reloaded, or has lost its connection for good. */
  onPageGone(listener: (page: Page) => void): () => void {
    this.pageGoneListeners.add(listener);
    return () => this.pageGoneListeners.delete(listener);
  }

  /**
   * Calls the listener when a page loses its connection. In the page, the requests that the host was still working on
   * have then failed. If their answers are sent later, the page ignores them.
   */
  onPageInterrupted(listener: (page: Page) => void): () => void {
    this.pageInterruptedListeners.add(listener);
    return () => this.pageInterruptedListeners.delete(listener);
  }

  /** Calls the listener when a window has closed. A reload doesn't count. */
  onWindowClosed(listener: (windowId: string) => void): () => void {
    this.windowClosedListeners.add(listener);
    return () => this.windowClosedListeners.delete(listener);
  }

  broadcast<C extends EventChannel>(channel: C, ...args: SendableArguments<Parameters<Events[C]>>): void {
    if (this.pages.size === 0) return;
    const frame = packParts({ kind: "event", channel, args });
    for (const page of this.pages.values()) this.deliver(page, frame);
  }

  send<C extends EventChannel>(
    to: Caller,
    channel: C,
    ...args: SendableArguments<Parameters<Events[C]>>
  ): void {
    this.answer(to, { kind: "event", channel, args });
  }

  answer(to: Caller, frame: HostFrame): void {
    const page = this.pages.get(to.pageId);
    if (page) this.deliver(page, packParts(frame));
  }

  /** Asks a page to close itself. Some browsers don't allow that. */
  close(to: Caller): void {
    this.pages.get(to.pageId)?.socket?.close(SocketClose.CloseWindow, "The window is closed.");
  }

  reload(to: Caller): void {
    this.pages.get(to.pageId)?.socket?.close(SocketClose.Reload, "The window starts anew.");
  }

  private deliver(page: ConnectedPage, frame: Uint8Array[]): void {
    if (page.socket) page.socket.send(frame);
    else page.unsent.push(frame);
  }
}
