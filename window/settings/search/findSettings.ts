import { DEFAULT_UI_LANGUAGE } from "../../../contract";
import { i18n } from "../../i18n";
import { matchSettings } from "./matchSettings";
import type { SettingsSearchEntry } from "./searchEntries";
import { shownSettings, textOf } from "./shownSettings";

/** What a query finds on the pages of the open settings, the best first. */
export function findSettings(query: string, index: readonly SettingsSearchEntry[]): SettingsSearchEntry[] {
  // A section that its page leaves out now can't be gone to.
  const known = index.flatMap((entry): SettingsSearchEntry[] => {
    const section = document.getElementById(entry.id);
    return section ? [{ ...entry, text: textOf(section) }] : [];
  });
  const shown = shownSettings();
  // The index is in English. In another language a setting goes by its name on the page.
  const [first, others] = i18n.language === DEFAULT_UI_LANGUAGE ? [known, shown] : [shown, known];
  const found = matchSettings(query, [...first, ...others]);
  const preferred = new Set(found.filter((entry) => first.includes(entry)).map(({ id }) => id));
  return found.filter((entry) => first.includes(entry) || !preferred.has(entry.id));
}
