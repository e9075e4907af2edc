import { type TransientRetry, tellsOfLoading } from "../../../contract";
import { ModelCallError } from "../../models/modelCall";

const OVERLOADED = new Set([503, 520, 521, 522, 523, 524, 529]);
const SERVER_ERROR = new Set([500, 502]);
const TIMED_OUT = new Set([408, 504]);
const NO_MONEY = /insufficient_quota|quota exceeded|exceeded your current quota|billing|credit/i;
const NAMES_LOST_CONNECTION =
  /econnreset|socket hang up|premature close|econnrefused|enotfound|etimedout|epipe|eai_again|enetdown|e(net|host)unreach/i;

/** Describes a failed request. Vantre's window recognises the cause by parts like `Error 429` and `[retry in 20s]`. */
export function failureText(error: unknown, attempts: number): string {
  const { message } = error as Error;
  const { status, connectionLost, retryAfterMs = 0 } = error instanceof ModelCallError ? error.details : {};
  const tries = attempts > 1 ? ` (after ${attempts} attempts)` : "";
  const wait = status === 429 && retryAfterMs ? ` [retry in ${Math.ceil(retryAfterMs / 1000)}s]` : "";
  if (status) return `Error ${status} ${message}${wait}${tries}`;
  if (connectionLost && !NAMES_LOST_CONNECTION.test(message)) return `${message} (premature close)`;
  return message;
}

/**
 * Whether the provider refused a request because of a temporary limit, and not because the user's credit is used up.
 */
export function isRateLimit({ message, details: { status, quota, retryAfterMs } }: ModelCallError): boolean {
  if (status !== 429) return false;
  return quota ? quota === "passing" : retryAfterMs !== undefined || !NO_MONEY.test(message);
}

/** The kind of temporary failure; undefined if a retry wouldn't help. */
export function passingTrouble({ message, details }: ModelCallError): TransientRetry["kind"] | undefined {
  const { status, connectionLost, passing } = details;
  if (status === undefined) return connectionLost ? "connection" : passing;
  if (OVERLOADED.has(status)) return tellsOfLoading(message) ? "loading" : "overloaded";
  if (SERVER_ERROR.has(status)) return "serverError";
  return TIMED_OUT.has(status) ? "timedOut" : undefined;
}

/** Removes the API keys from a text that leaves the host, since a provider's error may repeat them. */
export function hideSecrets(text: string, secrets: string[]): string {
  let clean = text;
  for (const secret of secrets) if (secret.length >= 8) clean = clean.replaceAll(secret, "[key]");
  return clean;
}
