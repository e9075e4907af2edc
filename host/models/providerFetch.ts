import http from "node:http";
import https from "node:https";
import type { Socket } from "node:net";
import { Readable } from "node:stream";
import { providerAddress } from "./providerAddress";

const CONNECT_LIMIT_MS = 15_000;

const IDLE_CONNECTION_MS = 60_000;
const agents = {
  "http:": new http.Agent({ keepAlive: true, timeout: IDLE_CONNECTION_MS }),
  "https:": new https.Agent({ keepAlive: true, timeout: IDLE_CONNECTION_MS }),
};

/**
 * A `fetch` for model providers. The one of Node gives up after five minutes without a byte, and a model on
 * the user's own machine can think longer than that; its connections also close too soon for the pauses
 * between the rounds of an agent. It follows no redirects, which would carry keys to other hosts.
 */
export async function providerFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const wanted = new URL(address);
  const url = providerAddress(wanted.href);
  const headers = Object.fromEntries([...new Headers(init.headers)].filter(([, value]) => isFilled(value)));
  const secure = url.protocol === "https:";

  return new Promise((resolve, reject) => {
    const request = (secure ? https : http).request(url, {
      method: init.method ?? "GET",
      headers: { ...headers, host: wanted.host },
      agent: agents[secure ? "https:" : "http:"],
      signal: init.signal ?? undefined,
    });
    request.on("socket", (socket) => limitConnecting(socket, (error) => request.destroy(error)));
    request.on("response", (message) => {
      const { statusCode = 500, statusMessage, headers: answered } = message;
      const hasBody = statusCode !== 204 && statusCode !== 304;
      resolve(
        new Response(hasBody ? (Readable.toWeb(message) as ReadableStream<Uint8Array>) : null, {
          status: statusCode,
          statusText: statusMessage,
          headers: Object.entries(answered).map(([name, value]) => [name, String(value)]),
        }),
      );
    });
    request.on("error", (error: NodeJS.ErrnoException) => {
      // The server closed a resting connection just as it was used again: nothing was lost.
      if (request.reusedSocket && error.code === "ECONNRESET") resolve(providerFetch(address, init));
      else reject(error);
    });
    request.end(init.body);
  });
}

/** A provider without a key gets no header for it. */
const isFilled = (value: string): boolean => !/^(Bearer)?\s*$/.test(value);

function limitConnecting(socket: Socket, giveUp: (error: Error) => void): void {
  if (!socket.connecting) return;
  const timer = setTimeout(
    () => giveUp(Object.assign(new Error("connect ETIMEDOUT"), { code: "ETIMEDOUT" })),
    CONNECT_LIMIT_MS,
  );
  for (const event of ["connect", "close"]) socket.once(event, () => clearTimeout(timer));
}
