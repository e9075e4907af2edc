import { gzipSync } from "fflate";
import type { StartReads } from "../../contract";
import { type HostFrame, packFrame, SocketClose, unpackFrame, type WindowFrame } from "../../contract/wire";
import { isHostThere, newChallenge, setHostKey } from "./hostProof";
import { closePage, isPageLeaving, reloadPage } from "./leavePage";
import { CONNECTION_LOST, type RawListener, type Transport } from "./transport";
import { windowId } from "./windowId";

/** The data that the host gives to a page when it loads. */
export interface StartRecord {
  reads: StartReads;
  /** the secret with which the page verifies the host; it's never part of a URL */
  hostKey: string;
  role: "main" | "dictation" | "routine-executor" | "storage-migration";
  /** the address for files and media */
  contentServer: string;
}

export type ConnectionState =
  | "connected"
  | "connecting"
  /** the host doesn't respond; the page keeps trying */
  | "lost"
  /** the host was restarted, and has opened another window */
  | "replaced"
  /** another page now shows this window */
  | "taken-over"
  | "quit";

interface Waiting {
  channel: string;
  isSent: boolean;
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const RETRY_MS = 300;
const GIVE_UP_MS = 10_000;
const LOST_RETRY_MS = 1000;

/**
 * The WebSocket to the host. Calls wait until it's open. When it breaks, running calls fail and it's opened
 * again. If the host has already forgotten the page by then, the page has missed events and reloads.
 *
 * The host has to prove its identity first. Until then, the page sends nothing and ignores all messages.
 */
export function openSocketTransport(
  start: StartRecord,
  onState: (state: ConnectionState) => void = () => {},
): Transport {
  const listeners = new Map<string, Set<RawListener>>();
  const waiting = new Map<number, Waiting>();
  let unsent: { bytes: Uint8Array<ArrayBuffer>; id?: number }[] = [];
  const pageId = crypto.randomUUID();
  let nextId = 1;
  let socket: WebSocket | undefined;
  let state: ConnectionState = "connecting";
  let wasConnected = false;
  let lostAt = 0;

  function setState(next: ConnectionState): void {
    state = next;
    onState(next);
  }

  const identity = new URLSearchParams({
    window: windowId(),
    page: pageId,
    role: start.role,
  });

  async function connect(): Promise<void> {
    const { challenge, proof } = await newChallenge();
    const address = new URL(`socket?${identity}&challenge=${challenge}`, location.href);
    address.protocol = "ws:";
    let isProven = false;
    const opened = new WebSocket(address);
    socket = opened;
    opened.binaryType = "arraybuffer";
    opened.onmessage = ({ data }) => {
      const frame = unpackFrame<HostFrame>(new Uint8Array(data));
      isProven ||= frame.kind === "welcome" && frame.proof === proof;
      if (isProven) receive(frame);
      else opened.close();
    };
    opened.onclose = ({ code }) => closed(isProven ? code : undefined);
  }

  function receive(frame: HostFrame): void {
    switch (frame.kind) {
      case "welcome":
        if (wasConnected && !frame.pageIsKnown) return reloadPage();
        wasConnected = true;
        lostAt = 0;
        setState("connected");
        for (const { bytes, id } of unsent.splice(0)) transmit(bytes, id);
        return;
      case "event":
        return emit(frame.channel, ...frame.args);
      case "quit":
        return setState("quit");
      case "answer":
        waiting.get(frame.id)?.resolve(frame.value);
        break;
      case "failure":
        fail(frame.id, frame.error);
    }
    waiting.delete(frame.id);
  }

  /** If a listener fails, the others still get the event. */
  function emit(channel: string, ...args: unknown[]): void {
    for (const listener of [...(listeners.get(channel) ?? [])])
      try {
        listener({}, ...args);
      } catch (error) {
        reportError(error);
      }
  }

  function fail(id: number, error: string): void {
    const call = waiting.get(id);
    waiting.delete(id);
    call?.reject(new Error(`Error invoking remote method '${call.channel}': ${error}`));
  }

  function closed(code?: number): void {
    for (const [id, { isSent }] of waiting) if (isSent) fail(id, `Error: ${CONNECTION_LOST}`);
    if (code === SocketClose.Reload) return reloadPage();
    if (code === SocketClose.CloseWindow) return closePage();
    if (code === SocketClose.TakenOver) return giveUp("taken-over");
    if (state === "quit") return giveUp("quit");
    if (state === "connected") setState("connecting");
    lostAt ||= Date.now();
    void lookForHost();
  }

  /** Uses a normal request, since browsers delay new sockets more and more after each failed one. */
  async function lookForHost(): Promise<void> {
    const answer = (await isHostThere()) ? await fetch("socket").catch(() => null) : null;
    // A restarted host uses the same port, but rejects the address of this page.
    if (answer?.status === 403) return giveUp("replaced");
    const isLost = Date.now() - lostAt > GIVE_UP_MS;
    if (isLost) giveUp("lost");
    setTimeout(answer ? connect : lookForHost, isLost ? LOST_RETRY_MS : RETRY_MS);
  }

  function giveUp(reason: ConnectionState): void {
    unsent = [];
    for (const id of [...waiting.keys()]) fail(id, `Error: ${CONNECTION_LOST}`);
    if (state !== reason) setState(reason);
  }

  function transmit(bytes: Uint8Array<ArrayBuffer>, id?: number): void {
    const call = id === undefined ? undefined : waiting.get(id);
    if (call) call.isSent = true;
    if (isPageLeaving() && state !== "quit") sendLast(bytes);
    else socket?.send(bytes);
  }

  /** A closing page loses the last messages of its socket. A small `keepalive` request is still delivered. */
  function sendLast(bytes: Uint8Array<ArrayBuffer>): void {
    const body = gzipSync(bytes) as Uint8Array<ArrayBuffer>;
    fetch(`frame?${identity}`, { method: "POST", body, keepalive: true }).catch(() => socket?.send(bytes));
  }

  function post(frame: WindowFrame): void {
    const id = frame.kind === "request" ? frame.id : undefined;
    if (socket?.readyState === WebSocket.OPEN && (state === "connected" || state === "quit"))
      transmit(packFrame(frame), id);
    else if (state === "connecting" || state === "connected") unsent.push({ bytes: packFrame(frame), id });
    else if (id !== undefined) fail(id, `Error: ${CONNECTION_LOST}`);
  }

  setHostKey(start.hostKey);
  void connect();
  return {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = nextId++;
        waiting.set(id, { channel, isSent: false, resolve, reject });
        post({ kind: "request", id, channel, args });
      }),
    send: (channel, ...args) => post({ kind: "message", channel, args }),
    sendSync: (channel) => start.reads[channel],
    on: (channel, listener) => {
      const known = listeners.get(channel);
      if (known) return void known.add(listener);
      listeners.set(channel, new Set([listener]));
      post({ kind: "message", channel: "page:listens", args: [channel] });
    },
    off: (channel, listener) => {
      listeners.get(channel)?.delete(listener);
    },
    offAll: (channel) => {
      listeners.delete(channel);
    },
    emit,
  };
}
