export { i18n } from "./i18n";
export {
  DEFAULT_UI_LANGUAGE,
  normalizeUiLanguage,
  SUPPORTED_UI_LANGUAGES,
  UI_LANGUAGE_NATIVE_NAMES,
  type UiLanguage,
} from "./languages";
