import { i18n } from "../../i18n";

/** Whether only one answer failed, so that the conversation continues and the user can ask again. */
export const isAnswerFailure = (code: string | undefined): boolean =>
  code !== undefined && ["model-failed", "no-answer", "too-many-rounds"].includes(code);

/** Errors of the host have texts for their codes. Errors of a provider are quoted. */
export function describeFailure(code: string | undefined, message: string): string {
  if (code === "model-failed") return i18n.t("common:companion.errors.model-failed", { message });
  return code && i18n.exists(`common:companion.errors.${code}`)
    ? i18n.t(`common:companion.errors.${code}`, message)
    : message;
}
