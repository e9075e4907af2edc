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

// This runs synchronously, since other modules need texts as soon as they are loaded.
void library.use(initReactI18next).init({
  resources: {},
  lng: storedLanguage(),
  fallbackLng: DEFAULT_UI_LANGUAGE,
  supportedLngs: [...SUPPORTED_UI_LANGUAGES],
  interpolation: { escapeValue: false },
  react: { useSuspense: false },
  initAsync: false,
});

/** Adds English texts. Each module brings its own. They are also used if another language lacks a text. */
export const addTexts = (namespace: string, rows: object): void =>
  void library.addResourceBundle(DEFAULT_UI_LANGUAGE, namespace, rows);

let wanted: UiLanguage | undefined;

/** Loads a language's texts, then updates all views. If the texts can't be loaded, the language doesn't change. */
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

/** For code outside the views. Views use `useTranslation`. */
export const i18n = library as Omit<typeof library, "t"> & { t: Translate };
