/*
 * Puts a failure into words: a code without a translation yields "", so `error` and then a generic
 * text follow.
 */
import { i18n } from "../../i18n";

export const describeReportError = ({ errorCode, error }: { errorCode?: string; error?: string }): string =>
  (errorCode && i18n.t(`common:bugReport.errors.${errorCode}`, "")) ||
  error ||
  i18n.t("common:bugReport.errors.generic");
