import i18n from "i18next";
import { initReactI18next } from "react-i18next";
import { DEFAULT_UI_LANGUAGE, normalizeUiLanguage, SUPPORTED_UI_LANGUAGES } from "../../contract";
import { translationResources } from "./resources";

const storedLanguage = () =>
  typeof window === "undefined" ? undefined : window.hostAPI?.initialStoreState?.preferences?.language;

// Ready when this module has loaded: stores and views ask for texts from their first line on.
void i18n.use(initReactI18next).init({
  resources: translationResources,
  lng: normalizeUiLanguage(storedLanguage()),
  fallbackLng: DEFAULT_UI_LANGUAGE,
  supportedLngs: [...SUPPORTED_UI_LANGUAGES],
  interpolation: { escapeValue: false },
  react: { useSuspense: false },
  initAsync: false,
});

export { i18n };
