import library from "i18next";
import { initReactI18next } from "react-i18next";
import { DEFAULT_UI_LANGUAGE, normalizeUiLanguage, SUPPORTED_UI_LANGUAGES } from "../../contract";
import { translationResources } from "./resources";
import type { Translate } from "./textKeys";

const storedLanguage = () =>
  typeof window === "undefined" ? undefined : window.hostAPI?.initialStoreState?.preferences?.language;

// Ready when this module has loaded: stores and views ask for texts from their first line on.
void library.use(initReactI18next).init({
  resources: translationResources,
  lng: normalizeUiLanguage(storedLanguage()),
  fallbackLng: DEFAULT_UI_LANGUAGE,
  supportedLngs: [...SUPPORTED_UI_LANGUAGES],
  interpolation: { escapeValue: false },
  react: { useSuspense: false },
  initAsync: false,
});

/** For code outside the views; a view takes `useTranslation`. */
export const i18n = library as Omit<typeof library, "t"> & { t: Translate };
