/**
 * Each language has a folder with the same seven tables. The English tables define the type of the keys. The build
 * adds the English texts that a module uses to that module, so the first two parts of a key must be written out, as
 * in `chat:errors.${kind}`. For any other language, the window loads all tables before it draws anything.
 *
 * A new text must be added to every language, which `tables.test.ts` checks. If a text mentions a page, a mode or a
 * button, it refers to that one's own text: "Choose one in $t(settings:title)."
 *
 * The host writes its messages in English. Those for the user are listed in the contract's `hostTexts.ts`. The window
 * recognises them and shows their translation.
 */

export { formatDate, formatDateTime, formatDecimal, formatNumber, formatTime } from "./formats";
export { localizeHostText, wordsOfHost } from "./hostTexts";
export { i18n, showLanguage } from "./i18n";
export { nameOfKey } from "./keyNames";
export type { TextKey, Translate } from "./textKeys";
export { Trans, useTranslation } from "./useTranslation";
