import type { StartReads } from "../../contract";
import { type HostFrame, packFrame, SocketClose, unpackFrame, type WindowFrame } from "../../contract/wire";
import type { RawListener, Transport } from "./transport";

/** What the host writes into the page. */
export interface StartRecord {
  reads: StartReads;
  role: "main" | "dictation" | "routine-executor";
  contentOrigin: string;
}

export type ConnectionState = "connected" | "connecting" | "lost" | "taken-over" | "quit";

interface Waiting {
  channel: string;
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const RETRY_MS = 300;
const GIVE_UP_MS = 10_000;

/**
 * One WebSocket to the host. Calls wait for it to open; when it breaks, the calls under way fail and it
 * is opened again. Another host in its place knows nothing of this page, so the page loads anew.
 */
export function openSocketTransport(
  start: StartRecord,
  onState: (state: ConnectionState) => void = () => {},
): Transport {
  const listeners = new Map<string, Set<RawListener>>();
  const waiting = new Map<number, Waiting>();
  const unsent: Uint8Array<ArrayBuffer>[] = [];
  const pageId = crypto.randomUUID();
  let nextId = 1;
  let socket: WebSocket;
  let hostId: string | undefined;
  let lostAt = 0;

  function connect(): void {
    const address = new URL("socket", location.href);
    address.protocol = "ws:";
    address.search = new URLSearchParams({
      window: new URLSearchParams(location.search).get("window") ?? "1",
      page: pageId,
      role: start.role,
    }).toString();
    socket = new WebSocket(address);
    socket.binaryType = "arraybuffer";
    socket.onmessage = ({ data }) => receive(unpackFrame<HostFrame>(new Uint8Array(data)));
    socket.onclose = ({ code }) => closed(code);
  }

  function receive(frame: HostFrame): void {
    switch (frame.kind) {
      case "welcome":
        if (hostId !== undefined && hostId !== frame.hostId) return location.reload();
        hostId = frame.hostId;
        lostAt = 0;
        for (const bytes of unsent.splice(0)) socket.send(bytes);
        return onState("connected");
      case "event":
        for (const listener of [...(listeners.get(frame.channel) ?? [])]) call(listener, frame.args);
        return;
      case "answer":
        waiting.get(frame.id)?.resolve(frame.value);
        break;
      case "failure": {
        const call = waiting.get(frame.id);
        call?.reject(new Error(`Error invoking remote method '${call.channel}': ${frame.error}`));
      }
    }
    waiting.delete(frame.id);
  }

  /** One failing listener must not keep the event from the others. */
  function call(listener: RawListener, args: unknown[]): void {
    try {
      listener({}, ...args);
    } catch (error) {
      reportError(error);
    }
  }

  function closed(code: number): void {
    for (const { channel, reject } of waiting.values())
      reject(
        new Error(`Error invoking remote method '${channel}': Error: The connection to Vantre was lost.`),
      );
    waiting.clear();
    if (code === SocketClose.TakenOver) return onState("taken-over");
    if (code === SocketClose.HostQuits) return onState("quit");
    lostAt ||= Date.now();
    const givenUp = Date.now() - lostAt > GIVE_UP_MS;
    onState(givenUp ? "lost" : "connecting");
    setTimeout(connect, givenUp ? GIVE_UP_MS : RETRY_MS);
  }

  function post(frame: WindowFrame): void {
    const bytes = packFrame(frame);
    if (hostId !== undefined && socket.readyState === WebSocket.OPEN) socket.send(bytes);
    else unsent.push(bytes);
  }

  connect();
  return {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = nextId++;
        waiting.set(id, { channel, resolve, reject });
        post({ kind: "request", id, channel, args });
      }),
    send: (channel, ...args) => post({ kind: "message", channel, args }),
    sendSync: (channel) => start.reads[channel],
    on: (channel, listener) => {
      const known = listeners.get(channel);
      if (known) known.add(listener);
      else listeners.set(channel, new Set([listener]));
    },
    off: (channel, listener) => {
      listeners.get(channel)?.delete(listener);
    },
    offAll: (channel) => {
      listeners.delete(channel);
    },
  };
}
