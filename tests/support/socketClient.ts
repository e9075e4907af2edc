/*
 * Connects to a host over a WebSocket and offers requests, messages and events as typed calls.
 * Each request gets a number, and the answer or failure with the same number settles its promise,
 * so answers may come in any order. Events are both recorded and passed to listeners, which lets a
 * test ask afterwards for what it didn't wait for.
 */
import { randomUUID } from "node:crypto";
import { WebSocket } from "ws";
import type {
  EventChannel,
  Events,
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
} from "../../contract";
import { type HostFrame, packFrame, unpackFrame, type WindowFrame } from "../../contract/wire";

export interface SocketClient {
  request<C extends RequestChannel>(
    channel: C,
    ...args: Parameters<Requests[C]>
  ): Promise<ReturnType<Requests[C]>>;
  send<C extends MessageChannel>(channel: C, ...args: Parameters<Messages[C]>): void;
  /** what came on a channel so far */
  events<C extends EventChannel>(channel: C): Parameters<Events[C]>[0][];
  /** calls the listener for what comes from now on; answers what ends that */
  on<C extends EventChannel>(channel: C, listener: (event: Parameters<Events[C]>[0]) => void): () => void;
  /** closes the page as a browser does, or breaks the connection off */
  close(isBroken?: boolean): void;
}

/** Speaks to a host as a window does, without a browser. A second page of one window takes it over. */
export async function connectClient(address: string, windowId: string = randomUUID()): Promise<SocketClient> {
  const url = new URL("socket", address);
  url.protocol = "ws:";
  // The page id is new for each client, while the window id can be given, so two clients can be
  // pages of one window.
  url.search = new URLSearchParams({ window: windowId, page: randomUUID(), role: "main" }).toString();
  const socket = new WebSocket(url, { origin: new URL(address).origin, maxPayload: 2 ** 30 });
  const waiting = new Map<number, { resolve(value: never): void; reject(error: Error): void }>();
  const received: { channel: string; args: unknown[] }[] = [];
  const listeners = new Map<string, Set<(event: unknown) => void>>();
  let nextId = 1;
  const post = (frame: WindowFrame) => socket.send(packFrame(frame));

  // Without this, requests still under way would wait forever once the connection is gone.
  socket.on("close", () => {
    for (const { reject } of waiting.values()) reject(new Error("The connection was closed."));
    waiting.clear();
  });
  // Open isn't enough: the client is handed out only after the host's welcome. The error listener
  // stays on, and after the welcome its reject has no effect, but without a listener a later error
  // would be thrown.
  await new Promise<void>((resolve, reject) => {
    socket.on("error", reject);
    socket.on("message", (bytes: Buffer) => {
      const frame = unpackFrame<HostFrame>(bytes);
      if (frame.kind === "welcome") return resolve();
      if (frame.kind === "event") {
        received.push(frame);
        // Goes through a copy, as a listener may remove itself or add others while it's called.
        for (const tell of [...(listeners.get(frame.channel) ?? [])]) tell(frame.args[0]);
        return;
      }
      if (frame.kind !== "answer" && frame.kind !== "failure") return;
      // An answer whose number isn't waiting is ignored.
      const call = waiting.get(frame.id);
      waiting.delete(frame.id);
      if (frame.kind === "answer") call?.resolve(frame.value as never);
      else call?.reject(new Error(frame.error));
    });
  });
  return {
    request: (channel, ...args) =>
      new Promise((resolve, reject) => {
        // Noted under its number before the frame is sent, and only then does the number move on.
        waiting.set(nextId, { resolve, reject });
        post({ kind: "request", id: nextId++, channel, args });
      }),
    send: (channel, ...args) => post({ kind: "message", channel, args }),
    events: <C extends EventChannel>(channel: C) =>
      received.filter((event) => event.channel === channel).map(({ args }) => args[0]) as Parameters<
        Events[C]
      >[0][],
    // A listener added twice to one channel is kept and called once, and ending either one ends
    // it.
    on: (channel, listener) => {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener as (event: unknown) => void));
      return () => known.delete(listener as (event: unknown) => void);
    },
    // Breaking off drops the connection without a closing handshake; otherwise 1001 tells the host
    // that the page is going away.
    close: (isBroken = false) => (isBroken ? socket.terminate() : socket.close(1001)),
  };
}
