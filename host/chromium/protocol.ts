import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";
import { freeStreamedMemory } from "../network/freeStreamedMemory";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** A conversation in the DevTools protocol, with the browser itself or with one of its pages. */
export interface Session {
  /** Rejects if the browser refuses the command, or if the session ends before the answer. */
  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]["paramsType"]
  ): Promise<Commands[M]["returnType"]>;
  /** Returns the function that stops listening. */
  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): () => void;
  /** Resolves when the page is closed or the browser has ended, but not when the page crashes. */
  ended: Promise<void>;
}

export interface Connection extends Session {
  /** Returns the session of a page. The id comes from "Target.attachToTarget" or "Target.attachedToTarget". */
  session(sessionId: string): Session;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: { sessionId?: string };
  result?: unknown;
  error?: { message: string };
}

const BROWSER_ITSELF = "";

/** Exchanges messages with a browser over its pipes. Each message is JSON, followed by a zero byte. */
export function connect(toBrowser: Writable, fromBrowser: Readable): Connection {
  const sessions = new Map<string, ReturnType<typeof createSession>>();
  let lastId = 0;

  function open(sessionId: string) {
    const session = createSession((method, params) => {
      const id = ++lastId;
      toBrowser.write(`${JSON.stringify({ id, method, params, sessionId: sessionId || undefined })}\0`);
      return id;
    });
    sessions.set(sessionId, session);
    return session;
  }

  function end(sessionId: string) {
    sessions.get(sessionId)?.end();
    sessions.delete(sessionId);
  }

  readMessages(fromBrowser, (message) => {
    const other = message.params?.sessionId;
    if (other && message.method === "Target.attachedToTarget") open(other);
    if (other && message.method === "Target.detachedFromTarget") end(other);
    sessions.get(message.sessionId ?? BROWSER_ITSELF)?.receive(message);
  });
  // Errors of the pipes can be ignored, since "close" follows and ends all sessions.
  toBrowser.on("error", () => {});
  fromBrowser.on("error", () => {});
  fromBrowser.once("close", () => [...sessions.keys()].forEach(end));

  const gone = createSession(() => 0);
  gone.end();
  return {
    ...open(BROWSER_ITSELF).session,
    session: (sessionId) => (sessions.get(sessionId) ?? gone).session,
  };
}

function createSession(write: (method: string, params: unknown) => number) {
  const events = new EventEmitter().setMaxListeners(0);
  const waiting = new Map<number, (answer: Message) => void>();
  const GONE: Message = { error: { message: "The page or its browser is gone." } };
  let hasEnded = false;
  let tellEnded = () => {};

  const session: Session = {
    send: (method, ...[params]) =>
      new Promise((resolve, reject) => {
        const settle = ({ error, result }: Message) =>
          error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result as never);
        if (hasEnded) settle(GONE);
        else waiting.set(write(method, params), settle);
      }),
    on(event, listener) {
      const hear = listener as (params: unknown) => void;
      events.on(event, hear);
      return () => void events.off(event, hear);
    },
    ended: new Promise((resolve) => {
      tellEnded = resolve;
    }),
  };

  return {
    session,
    receive(message: Message) {
      if (message.method) return void events.emit(message.method, message.params);
      waiting.get(message.id ?? 0)?.(message);
      waiting.delete(message.id ?? 0);
    },
    end() {
      hasEnded = true;
      for (const settle of waiting.values()) settle(GONE);
      waiting.clear();
      tellEnded();
    },
  };
}

function readMessages(stream: Readable, take: (message: Message) => void): void {
  let begun: Buffer[] = [];
  stream.on("data", (chunk: Buffer) => {
    freeStreamedMemory(chunk);
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message = JSON.parse(Buffer.concat([...begun, chunk.subarray(start, end)]).toString());
      begun = [];
      start = end + 1;
      take(message);
    }
    if (start < chunk.length) begun.push(chunk.subarray(start));
  });
}
