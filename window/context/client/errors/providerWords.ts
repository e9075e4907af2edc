/*
 * Takes error texts of the form "Error 403 [type] (code) message" apart, to find out whether the
 * provider said anything worth showing. `extractProviderErrorMessage` strips the status and the
 * technical details, unpacks a JSON body if there is one, and drops single words and phrases that
 * merely repeat the status. What remains is shortened. Nothing here throws on malformed text; the
 * result is null instead.
 */
import { isRecord, truncateWithEllipsis } from "../../../../contract";

const LONGEST = 240;

/** Removes "(after 3 attempts)" from the end of a text. */
export function splitAttemptsSuffix(text: string): { message: string; attempts: number | null } {
  // The match includes the spaces before the parenthesis, so cutting at its index leaves no
  // trailing space: "Error 429 (after 3 attempts)" gives "Error 429" and 3.
  const suffix = /\s*\(after (\d+) attempts?\)\s*$/.exec(text);
  if (!suffix) return { message: text, attempts: null };
  return { message: text.slice(0, suffix.index), attempts: Number(suffix[1]) || null };
}

/**
 * The word boundaries keep longer numbers out: "210000 tokens" has no status code.
 */
export const statusCodeInText = (text: string): string | null => /\b[45]\d\d\b/.exec(text)?.[0] ?? null;

export const startsWithStatus = (text: string): boolean => /^Error\s+\d{3}\b/i.test(text);

/** Removes the status code and technical details around the provider's own message. */
export const withoutStatus = (text: string): string =>
  text
    .replace(/^Error\s+\d{3}\s*/i, "")
    .replace(/^(?:\[[^\]]*\]\s*)+/, "")
    .replace(/^(?:\([^)]*\)\s*)+/, "")
    .replace(/\s*\[param:[^\]]*\]\s*$/, "")
    .trim();

export const shorten = (text: string): string => truncateWithEllipsis(text, LONGEST);

/** Phrases that say no more than the status code. */
const GENERIC_PHRASES = new Set([
  "bad request",
  "unauthorized",
  "invalid api key",
  "payment required",
  "forbidden",
  "access denied",
  "not found",
  "request timeout",
  "request too large",
  "payload too large",
  "request entity too large",
  "unprocessable entity",
  "unprocessable content",
  "too many requests",
  "rate limit exceeded",
  "internal server error",
  "server error",
  "bad gateway",
  "service unavailable",
  "gateway timeout",
  "timeout",
]);

/**
 * Entries of `GENERIC_PHRASES` must be in the form this returns, lower case without punctuation or
 * three-digit numbers, or they never match.
 */
const plainWords = (text: string): string =>
  text
    .toLowerCase()
    .replace(/\b\d{3}\b/g, "")
    .replace(/[^a-z0-9\s]/g, "")
    .replace(/\s+/g, " ")
    .trim();

/** The provider's own message, if it's a sentence worth showing. */
export function extractProviderErrorMessage(text: string): string | null {
  if (!startsWithStatus(text)) return null;
  const rest = withoutStatus(text)
    .replace(/^[\s:;,–-]+/, "")
    .trim();
  const words = rest.startsWith("{") ? messageInJson(rest) : rest;
  // Without a space it's a bare code or a single word, not a sentence.
  if (!words || !/\s/.test(words) || GENERIC_PHRASES.has(plainWords(words))) return null;
  return shorten(words);
}

function messageInJson(text: string): string | null {
  try {
    const body: unknown = JSON.parse(text);
    if (!isRecord(body)) return null;
    // An empty `error.message` falls through to the outer `message`.
    const message = (isRecord(body.error) && body.error.message) || body.message;
    return typeof message === "string" ? message.trim() : null;
  } catch {
    return null;
  }
}
