import { STATUS_CODES } from "node:http";
import { ReadableStream } from "node:stream/web";
import { type OAuthClientProvider, UnauthorizedError } from "@modelcontextprotocol/sdk/client/auth.js";
import { SSEClientTransport, SseError } from "@modelcontextprotocol/sdk/client/sse.js";
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { hostText, type McpServerConfig } from "../../../contract";
import { hostFetch } from "../../network/hostFetch";

/**
 * A server can answer a request with a stream of events. If this stream ends before the answer has come, the MCP
 * library would wait for ever. So an error is added at the stream's end. This isn't done if the events have ids: the
 * library can then ask for the rest of the stream.
 */
function withFailureAtEnd(answer: Response, requestId: unknown): Response {
  const { body, status, statusText, headers } = answer;
  if (!body || requestId === undefined || !headers.get("content-type")?.startsWith("text/event-stream"))
    return answer;
  const pieces = ReadableStream.from(endedStream(body, requestId));
  return new Response(pieces as BodyInit, { status, statusText, headers });
}

async function* endedStream(body: AsyncIterable<Uint8Array>, requestId: unknown): AsyncGenerator<Uint8Array> {
  let canGoOn = false;
  try {
    for await (const piece of body) {
      canGoOn ||= /(^|\n)id:/.test(Buffer.from(piece).toString("latin1"));
      yield piece;
    }
  } catch (error) {
    if (canGoOn) throw error;
  }
  if (canGoOn) return;
  const message = "The connection was lost before the server had answered.";
  const failure = { jsonrpc: "2.0", id: requestId, error: { code: -32000, message } };
  yield Buffer.from(`\n\ndata: ${JSON.stringify(failure)}\n\n`);
}

/** How long new access tokens are kept for requests that still know the old ones. */
const RENEWAL_KEPT_MS = 10_000;
const renewals = new Map<string, Promise<Response>>();

/**
 * Renews the access to a server on which the user has signed in. Several requests can notice at the same time that the
 * access has expired, also from several projects. But most servers accept each renewal only once, and the user would
 * have to sign in again after the second. So equal renewals share one answer.
 */
async function renewOnce(form: string, renew: () => Promise<Response>): Promise<Response> {
  const renewal = renewals.get(form) ?? renew();
  if (!renewals.has(form)) {
    renewals.set(form, renewal);
    const forget = () => void renewals.delete(form);
    renewal.then(({ ok }) => (ok ? void setTimeout(forget, RENEWAL_KEPT_MS).unref() : forget()), forget);
  }
  return (await renewal).clone();
}

/**
 * Creates the connection to an MCP server at an address. The server of a local app listens on a socket file; `send`
 * then replaces `hostFetch`.
 */
export function webTransport(
  { type, url = "", headers }: McpServerConfig,
  { authProvider, send = hostFetch }: { authProvider?: OAuthClientProvider; send?: typeof hostFetch } = {},
) {
  if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) throw new Error(hostText("mcpUrlOdd"));
  const address = new URL(url);
  const options = {
    authProvider,
    // The configured headers can hold keys. The library also sends requests to the authorisation server, which mustn't
    // get these headers.
    fetch: (to: string | URL, init: RequestInit = {}) => {
      const all = new Headers(init.headers);
      if (new URL(to).origin === address.origin)
        for (const [name, value] of Object.entries(headers ?? {})) if (value) all.set(name, value);
      if (init.body instanceof URLSearchParams && init.body.get("grant_type") === "refresh_token")
        return renewOnce(`${to} ${init.body}`, () => send(to, { ...init, headers: all }));
      const sent = typeof init.body === "string" && init.body.startsWith("{") ? JSON.parse(init.body) : {};
      // A request has a method and an id. The host also answers requests of the server. Such an answer has an id too,
      // but no method.
      const requestId = sent.method && sent.id;
      return send(to, { ...init, headers: all }).then((answer) => withFailureAtEnd(answer, requestId));
    },
  };
  return type === "sse"
    ? new SSEClientTransport(address, options)
    : new StreamableHTTPClientTransport(address, options);
}

const statusOf = (error: unknown) =>
  error instanceof StreamableHTTPError || error instanceof SseError ? error.code : undefined;

const ASTRAY = ' Check the path of its URL, and whether its type is "http" or "sse".';
const HINTS: Record<number, string> = {
  401: ' If it wants a key, add it as a header, such as "Authorization" with the value "Bearer …".',
  404: ASTRAY,
  405: ASTRAY,
};

/**
 * Returns a short error if the server refused a request with an HTTP status. The response itself is often a whole page,
 * so only `errorDetail` holds it.
 */
export function refusalOf(error: unknown): { error: string; errorDetail: string } | undefined {
  const status = statusOf(error);
  if (!status || !STATUS_CODES[status]) return undefined;
  const short = `The server answered ${status} ${STATUS_CODES[status]}.${HINTS[status] ?? ""}`;
  return { error: short, errorDetail: `${short}\n${(error as Error).message}` };
}

export const needsSignIn = (error: unknown): boolean =>
  error instanceof UnauthorizedError || statusOf(error) === 401;

/**
 * An MCP server remembers each connection as a session. Returns whether the server has refused a request because it has
 * forgotten the session, for example after a restart. The request wasn't carried out then, so it can be repeated.
 */
export const hasForgottenSession = (error: unknown): boolean => [400, 404].includes(statusOf(error) ?? 0);

export const isUnreachable = (error: unknown): boolean =>
  ["ECONNREFUSED", "ENOTFOUND", "EHOSTUNREACH"].includes((error as NodeJS.ErrnoException)?.code ?? "");
