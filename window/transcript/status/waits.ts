/*
 * Turns the waits before a repeated request into translated text.
 */
import type { RateLimitSnapshot } from "../../../contract";
import type { ChatSessionState } from "../../chat";
import { i18n } from "../../i18n";

/**
 * Takes seconds, drops the fraction and treats negative time as zero. 125.7 gives 2 minutes, 5
 * seconds and `isLong`; 59.9 gives 59 seconds and isn't long.
 */
export function splitRateLimitWait(time: number): { minutes: number; seconds: number; isLong: boolean } {
  const whole = Math.max(0, Math.floor(time));
  return { minutes: Math.floor(whole / 60), seconds: whole % 60, isLong: whole >= 60 };
}

/**
 * Below a minute, the short text gets the whole seconds as `remaining`, not the raw value, which
 * may have a fraction.
 */
export function formatRateLimitNotice({ remaining, attempt, maxAttempts }: RateLimitSnapshot): string {
  const { minutes, seconds, isLong } = splitRateLimitWait(remaining);
  return isLong
    ? i18n.t("chat:responseProcessingDropdown.rateLimitedMinutes", { minutes, seconds, attempt, maxAttempts })
    : i18n.t("chat:responseProcessingDropdown.rateLimited", { remaining: seconds, attempt, maxAttempts });
}

/** The text that says why a request is sent again. */
export const transientRetryText = ({
  kind,
  attempt,
  maxAttempts,
}: NonNullable<ChatSessionState["transientRetryWait"]>): string =>
  i18n.t(`chat:responseProcessingDropdown.transientRetry.${kind}`, { attempt, max: maxAttempts });
