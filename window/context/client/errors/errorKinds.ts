/*
 * Tests a failure for one kind at a time, first by its structured fields where it has them and
 * then by patterns over its text. Several functions accept any value; for one that isn't a record,
 * `recordOf` gives an empty one, so only the patterns can match. The kinds overlap, and a caller
 * that needs a single answer must choose the order of its tests. The patterns have no `g` flag, so
 * `test` keeps no position and they can be shared between calls.
 */
import { isRecord, tellsOfFullWindow } from "../../../../contract";
import { getErrorMessage } from "../../../core";
import { overflowText, providerErrorText } from "./errorText";

/** Recognises kinds of errors by their status, their type or the usual wording of providers. */

const matchesAny = (text: string, patterns: readonly RegExp[]): boolean =>
  patterns.some((pattern) => pattern.test(text));

const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

export function isContextWindowExceededError(value: unknown): boolean {
  const { status, code, type } = recordOf(value);
  // A rate limit can also speak of too many tokens, so its status or type rules out a full window
  // before the wording is read. `String` lets 429 match as a number or as text. For plain text
  // these fields are missing, and the caller has to rule out a 429 itself.
  if ([status, code].some((one) => String(one) === "429")) return false;
  if (type === "rate_limit_error" || type === "rate_limit_exceeded") return false;
  return tellsOfFullWindow(overflowText(value));
}

const PASSING =
  /premature close|econnreset|socket hang up|epipe|econnaborted|etimedout|network socket disconnected|provider finish_reason:|network[-_\s]error/i;

/**
 * A flag set on the error decides without regard to its wording; it must be exactly true.
 */
export const isTransientNetworkError = (value: unknown): boolean =>
  recordOf(value).vantreTransient === true || PASSING.test(providerErrorText(value));

/**
 * The gap between the words is limited to 80 characters without a full stop or line break, so that
 * words from separate sentences don't combine into a match.
 */
const REGION = [
  /\bregion[_ -]?error\b/i,
  /\bunsupported_country_region_territory\b/i,
  /\bnot\s+(?:available|supported|allowed|accessible)\b[^.\n]{0,80}?\bin your\s+(?:country|region|location|territory|area)\b/i,
  /\b(?:country|region|territory|jurisdiction)\b[^.\n]{0,80}?\bnot\s+(?:supported|available|allowed)\b/i,
  /\b(?:country|region|territory)\b[^.\n]{0,80}?\b(?:blocked|restricted|not\s+eligible)\b/i,
];

export const isRegionBlockedError = (value: unknown): boolean => matchesAny(getErrorMessage(value), REGION);

const TOO_LARGE = [
  /ext_proc failed:\s*no more response messages/i,
  /request entity too large/i,
  /(?:payload|body|content|message) too large/i,
  /too large for the (?:server|gateway|proxy)/i,
  /exceeds the maximum (?:request|body|payload) size/i,
];

/**
 * The status may sit on the error, in its code or on its response, and the type on the error or
 * one level deeper, so each place is looked at.
 */
export function isRequestTooLargeError(value: unknown): boolean {
  const { status, code, response, type, error } = recordOf(value);
  return (
    [status, code, recordOf(response).status].some((one) => String(one) === "413") ||
    [type, recordOf(error).type].includes("request_too_large") ||
    matchesAny(getErrorMessage(value), TOO_LARGE)
  );
}

/**
 * Compared with whole fields only, since a word like "length" in a message would prove nothing.
 */
const CUT_TYPES = new Set(["output_truncated", "max_tokens", "length"]);
/**
 * The limit must be named together with the output or a cut: "output truncated at max_tokens"
 * matches, but "max_tokens exceeded" alone doesn't, as it may concern the request.
 */
const CUT_OUTPUT = [
  /cut\s*off\s*by\s*max[\s_-]*tokens/i,
  /output\s*(?:truncated|cut\s*off)\s*(?:by|at|due\s*to)\s*max[\s_-]*tokens/i,
  /max[\s_-]*tokens?\s*(?:limit)?\s*(?:reached|exceeded).*(?:output|completion|generat|tool)/i,
  /(?:output|completion|generat|tool\s*call).*(?:truncated|cut\s*off).*(?:max[\s_-]*tokens|token\s*limit)/i,
];

export function isOutputTruncatedError(value: unknown): boolean {
  const { type, code, error } = recordOf(value);
  const inner = recordOf(error);
  return (
    [type, inner.type, code, inner.code].some((one) => CUT_TYPES.has(String(one).toLowerCase())) ||
    matchesAny(getErrorMessage(value), CUT_OUTPUT)
  );
}

const NO_MODEL = [
  /model[_-]not[_-](?:found|available|supported)/i,
  /(?:unknown|invalid|unsupported)[_-]model/i,
  /\b(?:unsupported|unknown|unrecognized|unrecognised|invalid|no such)\s+model\b/i,
  /\bmodel\b[^.\n]{0,80}?\bnot\s+(?:found|available|supported)\b/i,
  /\bmodel\b[^.\n]{0,80}?\bdoes not exist\b/i,
  /\[param: ?model\]/i,
];

export const isModelNotFoundError = (value: unknown): boolean =>
  matchesAny(providerErrorText(value), NO_MODEL);

/**
 * The tags count anywhere in the text, the finish reason only at its start. A reason beginning
 * with "network" is left out.
 */
export const isProviderAbortText = (text: string): boolean =>
  /\[(?:api_error|server_error|internal_server_error)\]|^Provider finish_reason: (?!network)/i.test(text);

const NO_PREVIOUS_RESPONSE = [
  /referenced response.{0,40}?\bnot found\b/i,
  /\bprevious response\b.{0,60}?(?:not found|expired|no longer available|does not exist)/i,
  /previous_response_id.{0,80}?(?:not found|expired|invalid|unknown|unsupported|not supported)/i,
  /(?:unsupported|unknown|unrecognized)\s+(?:parameter|field|argument).{0,24}?previous_response_id/i,
  /\bresponse\b.{0,24}?resp_[\w-]+["'`]?.{0,30}?(?:not found|expired)/i,
];

export const isPreviousResponseMissingText = (text: string): boolean =>
  matchesAny(text, NO_PREVIOUS_RESPONSE);

/**
 * The word boundaries around "terminated" matter: they let the bare message through but not
 * "Unterminated string", which is a parsing error.
 */
const CONNECTION = [
  /\b(?:econnreset|econnrefused|econnaborted|epipe|enetdown|enetunreach|ehostunreach|etimedout|enotfound|eai_again|err_stream_premature_close|und_err_[a-z_]+)\b/i,
  /premature close|socket hang up|socket timeout|body timeout error|headers timeout error|fetch failed/i,
  /connection error|network socket disconnected|other side closed|getaddrinfo|timeout on reading data from socket/i,
  /\bterminated\b/i,
];

export const isConnectionErrorText = (text: string): boolean => matchesAny(text, CONNECTION);

/** Whether the window wrote this error text itself. Such a text is shown unchanged. */
export const isOwnErrorText = (text: string): boolean =>
  text.startsWith("Response timed out") || text.startsWith("API key invalid for");

export const isVerbatimErrorText = (text: string): boolean =>
  isOwnErrorText(text) || /model preset/i.test(text);

/** Recognises what Vantre's own model service reports about the user's account. */
export function classifySubscriptionError(
  text: string | null | undefined,
): "no_subscription" | "signed_out" | null {
  // If both codes occur, the missing subscription wins. Null, undefined and any other text give
  // null.
  if (text?.includes("vantre_no_subscription")) return "no_subscription";
  return text?.includes("vantre_signed_out") ? "signed_out" : null;
}
