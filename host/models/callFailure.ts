import { parseJson, tellsOfFullWindow } from "../../contract";
import { ModelCallError } from "./modelCall";
import { refusalStatus } from "./refusalStatus";

/** The fields that errors of Node and of the providers' packages may have. Each kind of error has only some of them. */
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
  /** from a gateway: the error of the vendor behind it */
  metadata?: { raw?: unknown };
}

/** Refusals of pictures. Local servers send them with status 500, though another try wouldn't help. */
const NEVER_TAKEN = /image input is not supported|required for image input/i;

/** Turns a refused or failed request into an error with the provider's own words. */
export function callFailure(thrown: unknown, apiKey = ""): ModelCallError {
  if (thrown instanceof ModelCallError) return thrown;
  const failure = (thrown ?? {}) as Failure;
  const failed = (message: string, details?: ModelCallError["details"]) =>
    new ModelCallError(withoutKey(message, apiKey), details);

  const connection = connectionError(failure);
  if (connection) return failed(connection, { connectionLost: true });
  const { statusCode, responseBody = "", responseHeaders = {} } = failure;
  if (!statusCode) return failed(failure.message ?? String(thrown));
  // For a stream that begins with an error, the providers' packages only guess the status, so it's read from the error.
  const isEvent = responseHeaders["content-type"]?.includes("event-stream");
  const status = (isEvent && refusalStatus(errorIn(parseJson(responseBody)))) || statusCode;
  const words = refusalWords(responseBody) ?? failure.message ?? "";
  return failed(words, {
    status: status === 500 && NEVER_TAKEN.test(words) ? 400 : status,
    ...limitsIn(responseBody, responseHeaders),
  });
}

/**
 * Makes a `ModelCallError` of an error event that came instead of an answer or within it. Most errors get a status, as
 * if the request had been refused. Two kinds get none, since another try may help: unknown errors, and the provider's
 * own faults once an answer has begun.
 */
export function brokenAnswer(event: unknown, hasBegun: boolean, apiKey = ""): ModelCallError {
  const failure = (event ?? {}) as Failure;
  const connection = connectionError(failure);
  if (connection) return new ModelCallError(withoutKey(connection, apiKey), { connectionLost: true });
  const error = errorIn(failure.value ?? event);
  const words = withoutKey(wordsOf(error) ?? JSON.stringify(error), apiKey);
  const status = refusalStatus(error);
  if (status && (status < 500 || !hasBegun))
    return new ModelCallError(words, { status, ...limitsIn(JSON.stringify(error)) });
  // By the word in brackets, the window knows that the provider broke off.
  return new ModelCallError(`[api_error] ${words}`, {
    passing: tellsOfFullWindow(words) ? undefined : "serverError",
    isUnclear: !status,
  });
}

const withoutKey = (text: string, key: string): string => (key.length > 5 ? text.replaceAll(key, "…") : text);

/** The codes of a lost connection: the system's own, such as ECONNRESET, and Node's for a stream that broke off. */
const LOST = /^(?!ERR_)E[A-Z0-9_]+$|^ERR_STREAM_PREMATURE_CLOSE$/;
const UNTRUSTED = /^(CERT|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO|ERR_TLS|ERR_SSL)_/;

/**
 * The message for a connection that failed or broke off. It holds the error's code, by which the window knows what went
 * wrong.
 */
function connectionError(failure: Failure): string | undefined {
  let error: Failure | undefined = failure;
  while (error) {
    const { code, message, errors = [] } = error;
    const isUntrusted = UNTRUSTED.test(String(code));
    if (typeof code === "string" && (isUntrusted || LOST.test(code))) {
      // For a host name with several IP addresses, the message is empty and `errors` holds one error for each.
      const words = message || errors[0]?.message || "";
      return `${isUntrusted ? "Connection error: " : ""}${words.includes(code) ? words : `${code} ${words}`}`.trim();
    }
    error = error.cause as Failure | undefined;
  }
  return undefined;
}

/** Finds the error in a response. Providers put it in different places. */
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

/** An error's message, with the error's code in front unless the message names it. */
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
  // A gateway's JSON holds the vendor's JSON as a string, with escaped quotes.
  const plain = body.replaceAll("\\", "");
  return { retryAfterMs: retryAfter(headers, plain), quota: quotaOf(plain) };
}

/** Whether the exceeded quota is soon free again. Only its name shows it: Google words all its limits alike. */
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
  // Google sends the time twice. The first match counts: it's exact, while the field after it is rounded down.
  const [, minutes = 0, amount, unit] =
    /(?:retryDelay"?:\s*"|(?:try again|retry) in )(?:(\d+)m)?([\d.]+)(ms|s)/i.exec(body) ?? [];
  return amount ? Number(minutes) * 60_000 + Number(amount) * (unit === "ms" ? 1 : 1000) : undefined;
}
