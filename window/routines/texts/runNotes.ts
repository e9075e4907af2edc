import { ROUTINE_FAILURE_MESSAGES, type RunFailureReason, reasonKeyForRunNote } from "../../../contract";
import { translateFailure } from "../../context";
import { i18n, wordsOfHost } from "../../i18n";
import { tidyRunErrorText } from "../../kit";

const status = (code: string) => String.raw`\b(?:https?|status|code|error)\b\D{0,8}${code}(?!\d)`;
const anyOf = (...patterns: string[]) => new RegExp(patterns.join("|"), "i");

const PROVIDER_FAILURES: [RunFailureReason, RegExp][] = [
  ["apiKeyRejected", anyOf(status("401"), "invalid[^.]*api key", "unauthoriz")],
  // Before "modelBusy", because most providers report an empty account with a 429 too.
  [
    "billingProblem",
    anyOf(status("402"), "insufficient[^.]*(?:balance|credit|quota|funds)", "exceeded your current quota"),
  ],
  ["modelBusy", anyOf(status("429"), "rate[ -]?limit", "too many requests")],
  [
    "serviceProblem",
    anyOf(
      status("5\\d\\d"),
      String.raw`^\[api_error\]`,
      "^provider finish_reason: error",
      "overloaded",
      "service unavailable",
      "bad gateway",
      "internal server error",
    ),
  ],
  [
    "networkProblem",
    /econn(?:refused|reset)|enotfound|eai_again|e(?:net|host)unreach|etimedout|premature close|fetch failed|socket hang ?up|network error|dns/i,
  ],
];

const TECHNICAL = [/[\r\n{}[\]<>]/, /\bat\s+\S+[:(]\d+:\d+/, /\.[cm]?[jt]sx?:\d+/, /\b[A-Z]\w*Error\b/];

const CREDENTIALS = [
  /\bsk-[A-Za-z0-9-]{10,}/,
  /\b(?:gh[pousr]|github_pat)_[A-Za-z0-9]{20,}/,
  /\bxox[abprs]-[A-Za-z0-9-]{10,}/,
  /\bAKIA[A-Z0-9]{16}\b/,
  /\bbearer\s+[\w.-]{12,}/i,
  /(?:api[ _-]?key|secret|token|password|passwd)\s*[:=]\s*\S{6,}/i,
];

const LONGEST_SHOWN = 200;

const LAST_SENTENCE = /(?<=[.。] ?)[^ .。][^.。]*[.。]$/;

/** An error as an English sentence that is fit to be shown. */
function describeRunError(error: unknown): string | null {
  const text = (error instanceof Error ? error.message : String(error ?? "")).trim();
  if (!text) return null;
  const known = PROVIDER_FAILURES.find(([, pattern]) => pattern.test(text));
  if (known) return ROUTINE_FAILURE_MESSAGES[known[0]];
  const isUnfit =
    text.length > LONGEST_SHOWN || [...TECHNICAL, ...CREDENTIALS].some((form) => form.test(text));
  return isUnfit ? ROUTINE_FAILURE_MESSAGES.genericFailure : tidyRunErrorText(text);
}

/**
 * A run's note in the user's language, as far as its reason is known. Some notes end with the sentence that the next run
 * tries again. If there is none (`isLast`), this sentence is replaced.
 */
export function runNoteText(note: string | null, isLast = false): string | null {
  // Checked first, because a name in the text may contain words of a provider's failure, such as "dns".
  const told = note && wordsOfHost(note);
  if (told) return told;
  // The note was stored with a full stop, which the original text doesn't have.
  const failure = note?.replace(/\.$/, "") ?? "";
  const translated = translateFailure(failure);
  if (translated !== failure) return translated;
  const described = reasonKeyForRunNote(note) ? note : describeRunError(note);
  const reason = reasonKeyForRunNote(described);
  if (!reason) return described;
  const text = i18n.t(`routines:note.${reason}`);
  const triesAgain = ROUTINE_FAILURE_MESSAGES[reason].endsWith("on its next run.");
  return isLast && triesAgain ? text.replace(LAST_SENTENCE, i18n.t("routines:note.isLast")) : text;
}
