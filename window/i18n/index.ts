export { i18n } from "./i18n";
export type { TextKey, Translate } from "./textKeys";
export { Trans, useTranslation } from "./useTranslation";
