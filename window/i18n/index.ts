/**
 * A folder for each language, with the same seven tables. English types the keys. Each module brings the English
 * texts that it names, so a key is written out as far as its second name, as in `chat:errors.${kind}`; a window
 * loads all of one other language, before its first frame. A new text goes into every folder: `tables.test.ts`
 * holds each against English. Where a text names a page, a mode or a button, it takes the name from that one's
 * row: "Choose one in $t(settings:title)."
 *
 * The host speaks English. What it says to the user stands in the contract's `hostTexts.ts`, by which the window
 * knows each such text again and shows its own row for it.
 */

export { formatDate, formatDateTime, formatDecimal, formatNumber, formatTime } from "./formats";
export { localizeHostText, wordsOfHost } from "./hostTexts";
export { i18n, showLanguage } from "./i18n";
export { nameOfKey } from "./keyNames";
export type { TextKey, Translate } from "./textKeys";
export { Trans, useTranslation } from "./useTranslation";
