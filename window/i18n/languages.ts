/** The languages a user can choose, in the order in which the language menu lists them. */
export const SUPPORTED_UI_LANGUAGES = ["en", "ja", "de", "fr", "it", "es"] as const;

export type UiLanguage = (typeof SUPPORTED_UI_LANGUAGES)[number];

export const DEFAULT_UI_LANGUAGE: UiLanguage = "en";

/** Each language under its own name, whatever language the window shows. */
export const UI_LANGUAGE_NATIVE_NAMES: Record<UiLanguage, string> = {
  en: "English",
  ja: "日本語",
  de: "Deutsch",
  fr: "Français",
  it: "Italiano",
  es: "Español",
};

export const normalizeUiLanguage = (value: unknown): UiLanguage =>
  SUPPORTED_UI_LANGUAGES.find((code) => code === value) ?? DEFAULT_UI_LANGUAGE;
