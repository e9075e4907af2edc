import { i18n } from "./i18n";

/** What is printed on a key, as in "Strg" for "Ctrl"; signs and letters are themselves. */
export const nameOfKey = (key: string): string =>
  /^\w{3,}$/.test(key) ? i18n.t(`common:keys.${key.toLowerCase()}`, key) : key;
