import { parseJson, tellsOfFullWindow } from "../../contract";
import { ModelCallError } from "./modelCall";
import { refusalStatus } from "./refusalStatus";

/** All fields that errors of Node, the AI SDK or a provider may have. */
interface Failure {
  message?: string;
  code?: string | number | null;
  type?: string;
  detail?: string;
  cause?: unknown;
  errors?: Failure[];
  statusCode?: number;
  responseBody?: string;
  responseHeaders?: Record<string, string>;
  value?: unknown;
  error?: unknown;
  /** some providers only pass requests on to the vendor of the model; this is the vendor's own error */
  metadata?: { raw?: unknown };
}

/**
 * Matches the messages with which local servers refuse pictures. These servers send status 500, after which the request
 * would be tried again. That wouldn't help here, so the status becomes 400.
 */
const NEVER_TAKEN = /image input is not supported|required for image input/i;

export function callFailure(thrown: unknown, apiKey = ""): ModelCallError {
  if (thrown instanceof ModelCallError) return thrown;
  const failure = (thrown ?? {}) as Failure;
  const failed = (message: string, details?: ModelCallError["details"]) =>
    new ModelCallError(withoutKey(message, apiKey), details);

  const connection = connectionError(failure);
  if (connection) return failed(connection, { connectionLost: true });
  const { statusCode, responseBody = "", responseHeaders = {} } = failure;
  if (!statusCode) return failed(failure.message ?? String(thrown));
  // If the error came in a stream, the AI SDK only guesses its status. The error's own fields contain the real status.
  const isEvent = responseHeaders["content-type"]?.includes("event-stream");
  const status = (isEvent && refusalStatus(errorIn(parseJson(responseBody)))) || statusCode;
  const words = refusalWords(responseBody) ?? failure.message ?? "";
  return failed(words, {
    status: status === 500 && NEVER_TAKEN.test(words) ? 400 : status,
    ...limitsIn(responseBody, responseHeaders),
  });
}

/** Turns an error event in an answer's stream into a `ModelCallError`. */
export function brokenAnswer(event: unknown, hasBegun: boolean, apiKey = ""): ModelCallError {
  const failure = (event ?? {}) as Failure;
  const connection = connectionError(failure);
  if (connection) return new ModelCallError(withoutKey(connection, apiKey), { connectionLost: true });
  const error = errorIn(failure.value ?? event);
  const words = withoutKey(wordsOf(error) ?? JSON.stringify(error), apiKey);
  const status = refusalStatus(error);
  if (status && (status < 500 || !hasBegun))
    return new ModelCallError(words, { status, ...limitsIn(JSON.stringify(error)) });
  // Vantre's window recognizes a provider's failure by "[api_error]".
  return new ModelCallError(`[api_error] ${words}`, {
    passing: tellsOfFullWindow(words) ? undefined : "serverError",
    isUnclear: !status,
  });
}

const withoutKey = (text: string, key: string): string => (key.length > 5 ? text.replaceAll(key, "…") : text);

/** Error codes of a lost connection, such as ECONNRESET. */
const LOST = /^(?!ERR_)E[A-Z0-9_]+$|^ERR_STREAM_PREMATURE_CLOSE$/;
const UNTRUSTED = /^(CERT|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO|ERR_TLS|ERR_SSL)_/;

/** Returns the message for a failed connection. The window recognizes the cause by the error's code in this message. */
function connectionError(failure: Failure): string | undefined {
  let error: Failure | undefined = failure;
  while (error) {
    const { code, message, errors = [] } = error;
    const isUntrusted = UNTRUSTED.test(String(code));
    if (typeof code === "string" && (isUntrusted || LOST.test(code))) {
      // If a host has several IP addresses, the message is empty and `errors` holds one error for each address.
      const words = message || errors[0]?.message || "";
      return `${isUntrusted ? "Connection error: " : ""}${words.includes(code) ? words : `${code} ${words}`}`.trim();
    }
    error = error.cause as Failure | undefined;
  }
  return undefined;
}

function errorIn(answer: unknown): Failure | string {
  const whole = (Array.isArray(answer) ? answer[0] : answer) ?? {};
  return whole.error ?? whole.response?.error ?? whole;
}

function refusalWords(body: string): string | undefined {
  try {
    return wordsOf(errorIn(JSON.parse(body))) ?? (body.slice(0, 2000) || undefined);
  } catch {
    return undefined;
  }
}

/** Returns an error's message, preceded by its code unless the message contains the code. */
function wordsOf(error: Failure | string): string | undefined {
  if (typeof error === "string") return error || undefined;
  const message = error.message ?? error.detail;
  if (typeof message !== "string" || !message) return undefined;
  const code = typeof error.code === "string" && !message.includes(error.code) ? `(${error.code}) ` : "";
  return withVendorWords(`${code}${message}`, error.metadata);
}

function withVendorWords(message: string, metadata: Failure["metadata"]): string {
  if (!metadata?.raw) return message;
  const raw = typeof metadata.raw === "string" ? metadata.raw : JSON.stringify(metadata.raw);
  return `${message}: ${refusalWords(raw) ?? raw.slice(0, 2000)}`;
}

function limitsIn(body: string, headers: Record<string, string> = {}): ModelCallError["details"] {
  // If a provider passes on the JSON of the model's vendor, it's inside a string, and its quotes are escaped.
  const plain = body.replaceAll("\\", "");
  return { retryAfterMs: retryAfter(headers, plain), quota: quotaOf(plain) };
}

/**
 * If a quota is used up: returns "passing" if the quota is available again soon, and "spent" if it isn't. Google tells
 * this only in the quota's name.
 */
function quotaOf(body: string): ModelCallError["details"]["quota"] {
  if (/insufficient_quota|quotaId"?:\s*"[^"]*PerDay/.test(body)) return "spent";
  return /quotaId"?:\s*"[^"]*PerMinute/.test(body) ? "passing" : undefined;
}

/** How long to wait before another try. Most providers send it in a header, some only in the body. */
function retryAfter(headers: Record<string, string>, body: string): number | undefined {
  const milliseconds = Number(headers["retry-after-ms"]);
  if (milliseconds > 0) return milliseconds;
  const wait = headers["retry-after"];
  if (wait) {
    const seconds = Number(wait);
    const until = Number.isNaN(seconds) ? Date.parse(wait) - Date.now() : seconds * 1000;
    // Some servers always send 0, which means nothing.
    if (until > 0) return until;
  }
  // Google sends the time twice: first exactly, then rounded down. The first match counts.
  const [, minutes = 0, amount, unit] =
    /(?:retryDelay"?:\s*"|(?:try again|retry) in )(?:(\d+)m)?([\d.]+)(ms|s)/i.exec(body) ?? [];
  return amount ? Number(minutes) * 60_000 + Number(amount) * (unit === "ms" ? 1 : 1000) : undefined;
}
