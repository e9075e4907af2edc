import { i18n } from "../../i18n";

/** Whether only an answer failed: the talk goes on, and the user can ask again. */
export const isAnswerFailure = (code: string | undefined): boolean =>
  code !== undefined && ["model-failed", "no-answer", "too-many-rounds"].includes(code);

/** The host's own failures have texts by their codes. A provider's words are quoted as they are. */
export function describeFailure(code: string | undefined, message: string): string {
  if (code === "model-failed") return i18n.t("common:companion.errors.model-failed", { message });
  return code && i18n.exists(`common:companion.errors.${code}`)
    ? i18n.t(`common:companion.errors.${code}`, message)
    : message;
}
