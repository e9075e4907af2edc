import { getErrorMessage } from "../errors/readErrors";

/** What the host's codes for a failed sign-in mean to the user; the first that a message holds counts. */
export const authErrorMessages: Readonly<Record<string, string>> = {
  OAUTH_NOT_CONFIGURED: "Sign-in is not available. Please contact support.",
  OAUTH_TIMEOUT: "Sign-in timed out. Please try again.",
  OAUTH_FAILED: "Sign-in failed. Please try again.",
  CREDENTIALS_FAILED: "Sign-in failed. Check your email and password, or verify your email.",
  CONCURRENT_LOGIN: "Please wait for sign-in to complete or cancel.",
  GUEST_PROFILE: "Restart Vantre to sign in with an account.",
  NETWORK_ERROR: "Network error. Please check your internet connection.",
  TOKEN_INVALID: "Your session has expired. Please sign in again.",
};

export const codeOf = (failure: unknown): unknown => (failure as { code?: unknown } | null)?.code;

/** The text to show, or nothing when the user has cancelled the sign-in. */
export function toAuthErrorMessage(failure: unknown): string | null {
  const text = getErrorMessage(failure) || String(failure);
  if (/cancel/i.test(text)) return null;
  const code = codeOf(failure);
  if (typeof code === "string" && Object.hasOwn(authErrorMessages, code))
    return authErrorMessages[code] ?? null;
  const found = Object.keys(authErrorMessages).find((known) => text.includes(known));
  return authErrorMessages[found ?? "OAUTH_FAILED"] ?? null;
}
