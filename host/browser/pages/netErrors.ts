/*
 * Turns the browser's error texts into the "load-failed" events that `Navigation` emits.
 * `errorName` first strips the prefix from the text, and `loadFailure` then looks up the number
 * for that name.
 */
import type { WebViewEvent } from "../../../contract";

export const ABORTED = "ERR_ABORTED";
/**
 * Used for names missing from `CODES`, including "ERR_FAILED", which `Navigation` passes when it
 * knows no error for the request.
 */
const FAILED = -2;

/** The numbers of Chromium's network errors, since Chromium itself only reports the names. */
const CODES: Record<string, number | undefined> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_NETWORK_CHANGED: -21,
  ERR_CONNECTION_CLOSED: -100,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_SSL_VERSION_OR_CIPHER_MISMATCH: -113,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_PROXY_CONNECTION_FAILED: -130,
  ERR_CERT_COMMON_NAME_INVALID: -200,
  ERR_CERT_DATE_INVALID: -201,
  ERR_CERT_AUTHORITY_INVALID: -202,
  ERR_CERT_CONTAINS_ERRORS: -203,
  ERR_CERT_NO_REVOCATION_MECHANISM: -204,
  ERR_CERT_UNABLE_TO_CHECK_REVOCATION: -205,
  ERR_CERT_REVOKED: -206,
  ERR_CERT_INVALID: -207,
  ERR_CERT_WEAK_SIGNATURE_ALGORITHM: -208,
  ERR_CERT_NON_UNIQUE_NAME: -210,
  ERR_CERT_WEAK_KEY: -211,
  ERR_CERT_NAME_CONSTRAINT_VIOLATION: -212,
  ERR_CERT_VALIDITY_TOO_LONG: -213,
  ERR_CERT_KNOWN_INTERCEPTION_BLOCKED: -217,
  ERR_INVALID_URL: -300,
  ERR_DISALLOWED_URL_SCHEME: -301,
  ERR_UNKNOWN_URL_SCHEME: -302,
  ERR_TOO_MANY_REDIRECTS: -310,
  ERR_UNSAFE_REDIRECT: -311,
  ERR_UNSAFE_PORT: -312,
  ERR_EMPTY_RESPONSE: -324,
};

/**
 * For example, "net::ERR_TIMED_OUT" becomes "ERR_TIMED_OUT". A text without the prefix stays as it
 * is.
 */
export const errorName = (errorText: string): string => errorText.replace(/^net::/, "");

export type LoadFailure = Extract<WebViewEvent, { type: "load-failed" }>;

/**
 * `description` must be a name without "net::", or the lookup misses: "ERR_TIMED_OUT" gives -7,
 * but "net::ERR_TIMED_OUT" would give -2.
 */
export const loadFailure = (url: string, description: string): LoadFailure => ({
  type: "load-failed",
  url,
  code: CODES[description] ?? FAILED,
  description,
});
