/*
 * Decides from an error's status and text whether a provider turned down a kind of media. The
 * status can rule a refusal out early; after that the text must name the kind, contain a refusing
 * phrase and show no sign of another cause.
 */
import { getErrorMessage, getHttpStatusFromError } from "../errors/readErrors";
import type { MediaKind } from "./mediaCapabilities";

const KIND_WORDS: Record<MediaKind, RegExp> = {
  image: /\b(?:images?|image_url|vision|multi-?modal|modalit\w*)\b/i,
  video: /\bvideos?\b/i,
  pdf: /\b(?:pdfs?|document)\b/i,
  audio: /\baudio\b/i,
};

/**
 * None of these patterns has the `g` flag, so `test` keeps no position between calls.
 */
const REFUSAL = new RegExp(
  [
    "not\\s+support",
    "doesn'?t\\s+support",
    "unsupported",
    "no\\s+support",
    "(?:cannot|can'?t)\\s+(?:process|handle|accept)",
    "not\\s+(?:allowed|permitted|accepted|acceptable|valid)",
    "invalid[\\s_-]*(?:content|type|message|request|parameter|value)",
    "only\\s+(?:supports?\\s+)?text",
    "text[\\s-]only",
    "expected\\s+string",
  ].join("|"),
  "i",
);

/** Errors with another cause, even if their text mentions a picture. */
const OTHER_FAILURE = new RegExp(
  [
    "api[\\s_-]?key",
    "unauthorized",
    "authentication",
    "authorization",
    "forbidden",
    "permission[\\s_-]denied",
    "credential",
    "rate[\\s_-]?limit",
    "too\\s+many\\s+(?:requests|tokens)",
    "quota",
    "insufficient[\\s_-](?:quota|credit|balance)",
    "billing",
    "context[\\s_-](?:length|window)",
    "maximum\\s+context",
    "max_tokens",
    "reduce\\s+the\\s+length",
    "timed?\\s*out",
  ].join("|"),
  "i",
);

/** Whether a provider's error means that the model doesn't accept this kind of media. */
export function isMediaRefusal(error: unknown, kind: MediaKind): boolean {
  const status = getHttpStatusFromError(error);
  // An error without a status goes on to the text check.
  if (status !== undefined && status !== 400 && status !== 422) return false;
  const text = getErrorMessage(error);
  // "Invalid request: image exceeds the context length" names an image and matches "invalid
  // request", yet "context length" makes it another failure, so the result is false.
  return !OTHER_FAILURE.test(text) && KIND_WORDS[kind].test(text) && REFUSAL.test(text);
}
