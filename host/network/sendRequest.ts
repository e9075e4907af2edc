import http, { type IncomingMessage } from "node:http";
import https from "node:https";
import { isIP, type Socket } from "node:net";
import { finished, pipeline, type Readable, type Transform } from "node:stream";
import { checkServerIdentity } from "node:tls";
import { createBrotliDecompress, createUnzip } from "node:zlib";
import { hostText } from "../../contract";
import { agentFor } from "./agentFor";
import { bareHost, isAddressHere } from "./leadsToThisMachine";
import { proxyFor } from "./proxyFor";

export interface Outgoing {
  method: string;
  headers: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /**
   * Refuses to send anything to this machine. This has no effect if there is a proxy, since the proxy then makes the
   * connection.
   */
  staysElsewhere?: boolean;
}

const CONNECT_LIMIT_MS = 15_000;
const READ_AHEAD_BYTES = 1024 * 1024;

/** Sends one request. Only connecting has a time limit; the answer may take as long as it needs. */
export async function sendRequest(url: URL, outgoing: Outgoing): Promise<Response> {
  const { body, signal, staysElsewhere, ...head } = outgoing;
  if (!/^https?:$/.test(url.protocol)) throw new TypeError(`${url.protocol} addresses can't be fetched.`);
  const proxy = proxyFor(url);
  const options: https.RequestOptions = { ...head, agent: await agentFor(url, proxy) };
  // If a server is given by its IP address and reached through a proxy, Node would wrongly expect a certificate for
  // "localhost".
  if (proxy && isIP(bareHost(url)))
    options.checkServerIdentity = (_name, certificate) => checkServerIdentity(bareHost(url), certificate);
  signal?.throwIfAborted();
  return new Promise((resolve, reject) => {
    const request = (url.protocol === "https:" ? https : http).request(url, options);
    let answer: IncomingMessage | undefined;
    const fail = (error: Error) => {
      (answer ?? request).destroy(error);
      // A request that still waits for its proxy has no socket yet. Then destroying it emits no "error" event, and
      // nothing else would reject the promise.
      reject(error);
    };
    const abort = () => fail(signal?.reason);
    signal?.addEventListener("abort", abort);
    const timer = setTimeout(
      () => fail(Object.assign(new Error("connect ETIMEDOUT"), { code: "ETIMEDOUT" })),
      CONNECT_LIMIT_MS,
    ).unref();
    request.on("socket", (socket: Socket & { secureConnecting?: boolean }) => {
      const checkPlace = () => {
        // A connection that is used again has no address if it has just been closed.
        if (socket.remoteAddress && isAddressHere(socket.remoteAddress))
          fail(new Error(`${url.host} leads to a server of this machine.`));
      };
      // The request is only written after this check, so a refused server gets nothing.
      if (staysElsewhere && !proxy) socket.connecting ? socket.once("connect", checkPlace) : checkPlace();
      const onConnected = () => clearTimeout(timer);
      if (socket.secureConnecting) {
        // The TLS handshake gets the full time limit for itself, however long connecting took.
        timer.refresh();
        socket.once("connect", () => timer.refresh()).once("secureConnect", onConnected);
      } else if (socket.connecting) socket.once("connect", onConnected);
      else onConnected();
    });
    request.on("proxyConnect", ({ statusCode }: { statusCode?: number }) => {
      // There is no status if the proxy wasn't asked for a tunnel.
      if (statusCode !== undefined && statusCode !== 200) fail(proxyRefusal(statusCode));
    });
    request.on("close", () => {
      clearTimeout(timer);
      signal?.removeEventListener("abort", abort);
    });
    request.on("response", (message) => {
      answer = message;
      if (proxy && message.statusCode === 407) return fail(proxyRefusal(407));
      try {
        resolve(toResponse(message, url, head.method));
      } catch (error) {
        fail(error as Error);
      }
    });
    request.on("error", (error: NodeJS.ErrnoException) => {
      // The server closed this idle connection just as the request reused it, so the request is sent again.
      if (!answer && request.reusedSocket && /^(ECONNRESET|EPIPE)$/.test(error.code ?? ""))
        resolve(sendRequest(url, outgoing));
      else if (proxy && !request.socket && !error.code)
        reject(new Error(hostText("proxyFailed", { reason: error.message })));
      else reject(error);
    });
    request.end(body);
  });
}

/**
 * Returns the error for a request that the proxy has refused. It mustn't read like the server's own refusal: a proxy's
 * 403 doesn't mean that the API key is wrong.
 */
function proxyRefusal(status: number): Error {
  const error = new Error(
    status
      ? hostText("proxyRefused", { status: `${status} ${http.STATUS_CODES[status] ?? ""}`.trim() })
      : hostText("proxySpeaksNoHttp"),
  );
  // A proxy that couldn't reach the server may do so next time, so this counts as a failed connection.
  return status >= 500 ? Object.assign(error, { code: "ECONNREFUSED" }) : error;
}

/** What decompresses an answer, by the answer's content-encoding. Some servers compress without being asked to. */
const UNPACKERS: Record<string, (() => Transform) | undefined> = {
  gzip: createUnzip,
  deflate: createUnzip,
  br: createBrotliDecompress,
};

function toResponse(message: IncomingMessage, url: URL, method: string): Response {
  const { statusCode: status = 500, statusMessage = "", headers } = message;
  const hasBody = method !== "HEAD" && ![204, 205, 304].includes(status);
  if (!hasBody) message.resume();
  const unpack = hasBody ? UNPACKERS[headers["content-encoding"] ?? ""] : undefined;
  const bytes = unpack ? pipeline(message, unpack(), () => {}) : message;
  const response = new Response(hasBody ? toWebStream(bytes) : null, {
    status,
    statusText: statusMessage,
    headers: Object.entries(headers).map(([name, value]) => [name, String(value)]),
  });
  return Object.defineProperty(response, "url", { value: url.href });
}

/**
 * Turns a Node stream into a web stream. Node's own conversion copies every chunk, so a large download would take much
 * more memory.
 */
function toWebStream(bytes: Readable): ReadableStream<Uint8Array> {
  let isCancelled = false;
  return new ReadableStream<Uint8Array>(
    {
      start(controller) {
        bytes.on("data", (chunk: Buffer) => {
          if (isCancelled) return;
          controller.enqueue(chunk);
          if ((controller.desiredSize ?? 0) <= 0) bytes.pause();
        });
        finished(bytes, (error) => {
          if (error) controller.error(error);
          else if (!isCancelled) controller.close();
        });
      },
      pull: () => void bytes.resume(),
      cancel() {
        isCancelled = true;
        bytes.destroy();
      },
    },
    { highWaterMark: READ_AHEAD_BYTES, size: (chunk) => chunk.byteLength },
  );
}
