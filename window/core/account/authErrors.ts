import { i18n } from "../../i18n";
import { getErrorMessage } from "../errors/readErrors";

/** The host's error codes for a failed sign-in. The first one found in the message is used. */
const CODES = [
  "OAUTH_NOT_CONFIGURED",
  "OAUTH_TIMEOUT",
  "OAUTH_FAILED",
  "CREDENTIALS_FAILED",
  "CONCURRENT_LOGIN",
  "GUEST_PROFILE",
  "NETWORK_ERROR",
  "TOKEN_INVALID",
] as const;

export const codeOf = (failure: unknown): unknown => (failure as { code?: unknown } | null)?.code;

/** The text to show, or null if the user has cancelled the sign-in. */
export function toAuthErrorMessage(failure: unknown): string | null {
  const text = getErrorMessage(failure) || String(failure);
  if (/cancel/i.test(text)) return null;
  const code = codeOf(failure);
  const found = CODES.find((known) => known === code) ?? CODES.find((known) => text.includes(known));
  return i18n.t(`common:auth.errors.${found ?? "OAUTH_FAILED"}`);
}
