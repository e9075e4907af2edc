import type { EventChannel, Events } from "../../contract";
import { type HostFrame, packFrame } from "../../contract/wire";
import type { Caller } from "../channels";

/** The wire to one loaded page. */
export interface PageSocket {
  send(frame: Uint8Array): void;
  close(code: number, reason: string): void;
}

export type WindowRole = "main" | "dictation" | "routine-executor";

export interface Page extends Caller {
  role: WindowRole;
}

interface ConnectedPage extends Page {
  socket: PageSocket | null;
  /** frames that wait for a page whose connection broke off */
  unsent: Uint8Array[];
  graceTimer?: NodeJS.Timeout;
}

const RECONNECT_GRACE_MS = 5000;

/**
 * The loaded pages and the way to reach them. A window keeps its id over reloads; each loaded page has
 * an id of its own, so that a reload is told from a connection that breaks off for a moment.
 */
export class Windows {
  private readonly pages = new Map<string, ConnectedPage>();
  private readonly pageGoneListeners = new Set<(page: Page) => void>();
  private readonly pageReadyListeners = new Set<(page: Page) => void>();

  /** Attaches a page's socket; answers the sockets it takes the window from. */
  connect(page: Page, socket: PageSocket): void {
    for (const other of [...this.pages.values()])
      if (other.windowId === page.windowId && other.pageId !== page.pageId) this.end(other, true);
    const known = this.pages.get(page.pageId);
    if (known) {
      clearTimeout(known.graceTimer);
      known.socket = socket;
      for (const frame of known.unsent.splice(0)) socket.send(frame);
      return;
    }
    this.pages.set(page.pageId, { ...page, socket, unsent: [] });
    for (const listener of this.pageReadyListeners) listener(page);
  }

  /** A page that said goodbye is gone at once; a broken connection has a few seconds to come back. */
  disconnect(pageId: string, socket: PageSocket, saidGoodbye: boolean): void {
    const page = this.pages.get(pageId);
    if (page?.socket !== socket) return;
    page.socket = null;
    if (saidGoodbye) this.end(page, false);
    else page.graceTimer = setTimeout(() => this.end(page, false), RECONNECT_GRACE_MS);
  }

  private end(page: ConnectedPage, takenOver: boolean): void {
    clearTimeout(page.graceTimer);
    this.pages.delete(page.pageId);
    if (takenOver) page.socket?.close(4001, "This window was opened in another page.");
    for (const listener of this.pageGoneListeners) listener(page);
  }

  list(role: WindowRole = "main"): Page[] {
    return [...this.pages.values()].filter((page) => page.role === role);
  }

  isOpen(windowId: string): boolean {
    return [...this.pages.values()].some((page) => page.windowId === windowId);
  }

  /** The page's end: closed, reloaded, or not come back after its connection broke. */
  onPageGone(listener: (page: Page) => void): () => void {
    this.pageGoneListeners.add(listener);
    return () => this.pageGoneListeners.delete(listener);
  }

  onPageReady(listener: (page: Page) => void): () => void {
    this.pageReadyListeners.add(listener);
    return () => this.pageReadyListeners.delete(listener);
  }

  broadcast<C extends EventChannel>(channel: C, ...args: Parameters<Events[C]>): void {
    if (this.pages.size === 0) return;
    const frame = packFrame({ kind: "event", channel, args });
    for (const page of this.pages.values()) this.deliver(page, frame);
  }

  send<C extends EventChannel>(to: Caller, channel: C, ...args: Parameters<Events[C]>): void {
    const page = this.pages.get(to.pageId);
    if (page) this.deliver(page, packFrame({ kind: "event", channel, args }));
  }

  answer(to: Caller, frame: HostFrame): void {
    const page = this.pages.get(to.pageId);
    if (page) this.deliver(page, packFrame(frame));
  }

  private deliver(page: ConnectedPage, frame: Uint8Array): void {
    if (page.socket) page.socket.send(frame);
    else page.unsent.push(frame);
  }
}
