export { i18n, showLanguage } from "./i18n";
export type { TextKey, Translate } from "./textKeys";
export { Trans, useTranslation } from "./useTranslation";
