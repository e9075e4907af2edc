import { ANSWER_IS_PAGE, SERVER_MOVED } from "../../contract";
import { getHostErrorMessage } from "../core";
import { i18n } from "../i18n";

/** The operating system's errors for a server that can't be reached, with our texts for them. */
const OUTAGES = [
  [/ECONNREFUSED (\S+:\d+)/, "settings:models.provider.failure.nothingAnswers"],
  [/(?:ENOTFOUND|EAI_AGAIN) (\S+)/, "settings:models.provider.failure.unknownHost"],
  [
    /(?:ETIMEDOUT|EHOSTUNREACH|ENETUNREACH) (\S+)|(\S+) timed out/,
    "settings:models.provider.failure.noAnswer",
  ],
] as const;

/** Why a server couldn't be reached, in the user's language where the cause is a common one. */
export function failureText(words = i18n.t("settings:models.provider.error.connectionFailed")): string {
  if (words === ANSWER_IS_PAGE) return i18n.t("chat:errors.notice.webPage");
  if (words.startsWith(SERVER_MOVED))
    return i18n.t("settings:models.provider.failure.moved", { place: words.slice(SERVER_MOVED.length) });
  for (const [pattern, key] of OUTAGES) {
    const [, ...found] = pattern.exec(words) ?? [];
    const place = found.find(Boolean)?.replace(/^(127\.0\.0\.1|::1)(?=:\d)/, "localhost");
    if (place) return i18n.t(key, { place });
  }
  const told = getHostErrorMessage(words);
  return /[.!?。]$/.test(told) ? told : `${told}.`;
}
