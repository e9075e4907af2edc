import { i18n } from "../../i18n";

/** The text for a report that couldn't be delivered. */
export const describeReportError = ({ errorCode, error }: { errorCode?: string; error?: string }): string =>
  (errorCode && i18n.t(`common:bugReport.errors.${errorCode}`, "")) ||
  error ||
  i18n.t("common:bugReport.errors.generic");
