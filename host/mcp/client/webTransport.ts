import { STATUS_CODES } from "node:http";
import { setTimeout as sleep } from "node:timers/promises";
import { type OAuthClientProvider, UnauthorizedError } from "@modelcontextprotocol/sdk/client/auth.js";
import { SSEClientTransport, SseError } from "@modelcontextprotocol/sdk/client/sse.js";
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import type { McpServerConfig } from "../../../contract";
import { hostFetch } from "../../network/hostFetch";
import { flowLimit } from "./flowLimit";

const LINE_FEED = 10;

/** An answer that never has to end is read no faster than a server may talk. */
function limitAnswer(answer: Response): Response {
  if (!answer.body || !answer.headers.get("content-type")?.startsWith("text/event-stream")) return answer;
  const limit = flowLimit();
  const paced = new TransformStream<Uint8Array, Uint8Array>({
    async transform(piece, controller) {
      controller.enqueue(piece);
      const events = piece.reduce((count, byte) => count + Number(byte === LINE_FEED), 0) / 3;
      const wait = limit(piece.length, events);
      if (wait) await sleep(wait);
    },
  });
  return Object.defineProperty(answer, "body", { value: answer.body.pipeThrough(paced) });
}

/** A server at an address. `send` is for one that is reached another way, such as through a socket. */
export function webTransport(
  { type, url = "", headers }: McpServerConfig,
  { authProvider, send = hostFetch }: { authProvider?: OAuthClientProvider; send?: typeof hostFetch } = {},
) {
  if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol))
    throw new Error("The URL must begin with http:// or https://.");
  const address = new URL(url);
  const options = {
    authProvider,
    // The library would send the server's headers, keys among them, to its authorisation server too.
    fetch: (to: string | URL, init: RequestInit = {}) => {
      const all = new Headers(init.headers);
      if (new URL(to).origin === address.origin)
        for (const [name, value] of Object.entries(headers ?? {})) if (value) all.set(name, value);
      return send(to, { ...init, headers: all }).then(limitAnswer);
    },
  };
  return type === "sse"
    ? new SSEClientTransport(address, options)
    : new StreamableHTTPClientTransport(address, options);
}

const statusOf = (error: unknown) =>
  error instanceof StreamableHTTPError || error instanceof SseError ? error.code : undefined;

/** What a server answers instead of the protocol is often a whole page. */
export function refusalOf(error: unknown): { error: string; errorDetail: string } | undefined {
  const status = statusOf(error);
  if (!status || !STATUS_CODES[status]) return undefined;
  const isAstray = status === 404 || status === 405;
  const hint = isAstray ? ' Check the path of its URL, and whether its type is "http" or "sse".' : "";
  const short = `The server answered ${status} ${STATUS_CODES[status]}.${hint}`;
  return { error: short, errorDetail: `${short}\n${(error as Error).message}` };
}

export const needsSignIn = (error: unknown): boolean =>
  error instanceof UnauthorizedError || statusOf(error) === 401;

/** The server was started anew and refused the request unread. */
export const hasForgottenSession = (error: unknown): boolean => [400, 404].includes(statusOf(error) ?? 0);

export const isUnreachable = (error: unknown): boolean =>
  ["ECONNREFUSED", "ENOTFOUND", "EHOSTUNREACH"].includes((error as NodeJS.ErrnoException)?.code ?? "");
