import { i18n } from "../../i18n";

/** The host's own failures have texts by their codes. A provider's words are quoted as they are. */
export const describeFailure = (code: string | undefined, message: string): string =>
  code && i18n.exists(`common:companion.errors.${code}`)
    ? i18n.t(`common:companion.errors.${code}`, message, { message })
    : message;
