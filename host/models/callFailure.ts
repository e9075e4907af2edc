import { tellsOfFullWindow } from "../../contract";
import { ModelCallError } from "./modelCall";

/** What the packages and Node tell of a failure, read field by field since its classes differ. */
interface Failure {
  message?: string;
  code?: string | number | null;
  type?: string;
  cause?: unknown;
  errors?: Failure[];
  statusCode?: number;
  responseBody?: string;
  responseHeaders?: Record<string, string>;
  value?: unknown;
  error?: unknown;
  /** a gateway passes on what the vendor behind it answered */
  metadata?: { raw?: unknown };
}

/** A refused or failed request, told in the provider's own words. */
export function callFailure(thrown: unknown, apiKey = ""): ModelCallError {
  if (thrown instanceof ModelCallError) return thrown;
  const failure = (thrown ?? {}) as Failure;
  const failed = (message: string, details?: ModelCallError["details"]) =>
    new ModelCallError(withoutKey(message, apiKey), details);

  const connection = connectionError(failure);
  if (connection) return failed(connection, { connectionLost: true });
  const { statusCode: status, responseBody = "", responseHeaders = {} } = failure;
  if (!status) return failed(failure.message ?? String(thrown));
  return failed(refusalWords(responseBody) ?? failure.message ?? "", {
    status,
    ...limitsIn(responseBody, responseHeaders),
  });
}

/**
 * An error event in place of an answer, or inside one. Its kind in brackets tells the window that the
 * provider broke off; before the answer began, a status is worth as much as one in the response's head.
 */
export function brokenAnswer(event: unknown, hasBegun: boolean, apiKey = ""): ModelCallError {
  const failure = (event ?? {}) as Failure;
  const connection = connectionError(failure);
  if (connection) return new ModelCallError(withoutKey(connection, apiKey), { connectionLost: true });
  const raw = ((failure.value as Failure | undefined)?.error ?? failure.value ?? event) as Failure | string;
  const { message, type, code, metadata }: Failure = typeof raw === "string" ? { message: raw } : raw;
  const words = withoutKey(withVendorWords(message ?? JSON.stringify(raw), metadata), apiKey);
  const kind = String(type ?? code ?? "");
  const status = [code, type].map(Number).find((one) => one >= 400 && one < 600) ?? STATUS_OF_KIND[kind];
  if (!hasBegun && status) return new ModelCallError(words, { status, ...limitsIn(JSON.stringify(raw)) });
  const isKnown = /^(api_error|server_error|internal_server_error)$/.test(kind);
  // A filter's refusal or an empty account would only come again, after another answer that is billed.
  const isFinal = (status && status < 500 && ![408, 429].includes(status)) || tellsOfFullWindow(words);
  return new ModelCallError(isKnown ? `[${kind}] ${words}` : `[api_error] ${kind} ${words}`, {
    passing: hasBegun && !isFinal ? "serverError" : undefined,
  });
}

const STATUS_OF_KIND: Record<string, number | undefined> = {
  overloaded_error: 529,
  rate_limit_error: 429,
  timeout_error: 504,
  api_error: 500,
  server_error: 500,
  internal_server_error: 500,
};

const withoutKey = (text: string, key: string): string => (key.length > 5 ? text.replaceAll(key, "…") : text);

/** The system's own codes, such as ECONNRESET, and Node's for a stream that broke off. */
const LOST = /^(?!ERR_)E[A-Z0-9_]+$|^ERR_STREAM_PREMATURE_CLOSE$/;
const UNTRUSTED = /^(CERT|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO|ERR_TLS|ERR_SSL)_/;

/**
 * The words for a connection that failed or broke off. They begin with the code: by it the window tells
 * whether to send the request again.
 */
function connectionError(failure: Failure): string | undefined {
  let error: Failure | undefined = failure;
  while (error) {
    const { code, message, errors = [] } = error;
    const isUntrusted = UNTRUSTED.test(String(code));
    if (typeof code === "string" && (isUntrusted || LOST.test(code))) {
      // an address with several numbers fails with an error for each
      const words = message || errors[0]?.message || "";
      return `${isUntrusted ? "Connection error: " : ""}${words.includes(code) ? words : `${code} ${words}`}`.trim();
    }
    error = error.cause as Failure | undefined;
  }
  return undefined;
}

/** The message of a JSON body, with its code in front where the words alone don't tell it. */
function refusalWords(body: string): string | undefined {
  try {
    const parsed = JSON.parse(body);
    const error = (Array.isArray(parsed) ? parsed[0] : parsed).error ?? parsed.response?.error ?? parsed;
    const message = typeof error === "string" ? error : (error.message ?? error.detail);
    if (typeof message !== "string" || !message) return body.slice(0, 2000) || undefined;
    const code = typeof error.code === "string" && !message.includes(error.code) ? `(${error.code}) ` : "";
    return withVendorWords(`${code}${message}`, error.metadata);
  } catch {
    return undefined;
  }
}

function withVendorWords(message: string, metadata: Failure["metadata"]): string {
  if (!metadata?.raw) return message;
  const raw = typeof metadata.raw === "string" ? metadata.raw : JSON.stringify(metadata.raw);
  return `${message}: ${refusalWords(raw) ?? raw.slice(0, 2000)}`;
}

function limitsIn(body: string, headers: Record<string, string> = {}): ModelCallError["details"] {
  // A gateway passes the vendor's JSON on as a text within its own.
  const plain = body.replaceAll("\\", "");
  return { retryAfterMs: retryAfter(headers, plain), quota: quotaOf(plain) };
}

/** Google words all its limits alike; only the names of the quotas tell them apart. */
function quotaOf(body: string): ModelCallError["details"]["quota"] {
  if (/insufficient_quota|quotaId"?:\s*"[^"]*PerDay/.test(body)) return "spent";
  return /quotaId"?:\s*"[^"]*PerMinute/.test(body) ? "passing" : undefined;
}

/** Most providers say it in a header, some only in the body. */
function retryAfter(headers: Record<string, string>, body: string): number | undefined {
  const milliseconds = Number(headers["retry-after-ms"]);
  if (milliseconds > 0) return milliseconds;
  const wait = headers["retry-after"];
  if (wait) {
    const seconds = Number(wait);
    const until = Number.isNaN(seconds) ? Date.parse(wait) - Date.now() : seconds * 1000;
    // Some say 0 at every refusal, which tells nothing.
    if (until > 0) return until;
  }
  // Google's words come first, and are exact where its field is rounded down.
  const [, minutes = 0, amount, unit] =
    /(?:retryDelay"?:\s*"|(?:try again|retry) in )(?:(\d+)m)?([\d.]+)(ms|s)/i.exec(body) ?? [];
  return amount ? Number(minutes) * 60_000 + Number(amount) * (unit === "ms" ? 1 : 1000) : undefined;
}
