import library from "i18next";
import { initReactI18next } from "react-i18next";
import {
  DEFAULT_UI_LANGUAGE,
  normalizeUiLanguage,
  SUPPORTED_UI_LANGUAGES,
  type UiLanguage,
} from "../../contract";
import { loadTables } from "./resources";
import type { Translate } from "./textKeys";

const storedLanguage = () =>
  normalizeUiLanguage(
    typeof window === "undefined" ? undefined : window.hostAPI?.initialStoreState?.preferences?.language,
  );

// Ready when this module has loaded: stores and views ask for texts from their first line on.
void library.use(initReactI18next).init({
  resources: {},
  lng: storedLanguage(),
  fallbackLng: DEFAULT_UI_LANGUAGE,
  supportedLngs: [...SUPPORTED_UI_LANGUAGES],
  interpolation: { escapeValue: false },
  react: { useSuspense: false },
  initAsync: false,
});

/** English comes with the code that names it, and shows wherever another language lacks a text. */
export const addTexts = (namespace: string, rows: object): void =>
  void library.addResourceBundle(DEFAULT_UI_LANGUAGE, namespace, rows);

let wanted: UiLanguage | undefined;

/** Switches every view once the language's texts are there. Where they can't be loaded, the window stays as it is. */
export async function showLanguage(language = storedLanguage()): Promise<void> {
  if (language === wanted) return;
  wanted = language;
  try {
    for (const [namespace, table] of await loadTables(language))
      library.addResourceBundle(language, namespace, table);
  } catch {
    if (language === wanted) wanted = undefined;
  }
  if (language !== wanted) return;
  if (typeof document !== "undefined") document.documentElement.lang = language;
  await library.changeLanguage(language);
}

/** For code outside the views; a view takes `useTranslation`. */
export const i18n = library as Omit<typeof library, "t"> & { t: Translate };
