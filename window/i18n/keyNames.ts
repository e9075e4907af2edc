import { i18n } from "./i18n";

/** The label of a key, for example "Strg" for "Ctrl" in German. Single characters stay unchanged. */
export const nameOfKey = (key: string): string =>
  /^\w{3,}$/.test(key) ? i18n.t(`common:keys.${key.toLowerCase()}`, key) : key;
