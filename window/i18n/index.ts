/**
 * Each language has a folder with the same seven tables. The English tables define the type of the keys. The build
 * adds the English texts that a module uses to that module, so the first two parts of a key must be written out, as
 * in `chat:errors.${kind}`. For any other language, the window loads all tables before it draws anything.
 *
 * A new text must be added to every language, which `tables.test.ts` checks. The name of a page, a mode or a button
 * is taken from its own text: "Choose one in $t(settings:title)."
 *
 * The host writes in English. The contract's `hostTexts.ts` lists its messages for the user, which the window
 * translates.
 */

export { formatDate, formatDateTime, formatDecimal, formatNumber, formatTime } from "./formats";
export { localizeHostText, wordsOfHost } from "./hostTexts";
export { i18n, showLanguage } from "./i18n";
export { nameOfKey } from "./keyNames";
export type { TextKey, Translate } from "./textKeys";
export { Trans, useTranslation } from "./useTranslation";
