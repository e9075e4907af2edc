import { DEFAULT_UI_LANGUAGE } from "../../../contract";
import { i18n } from "../../i18n";
import { matchSettings } from "./matchSettings";
import type { SettingsSearchEntry } from "./searchEntries";
import { shownSettings, textOf } from "./shownSettings";

/** Finds settings on the current pages, with the best match first. */
export function findSettings(query: string, index: readonly SettingsSearchEntry[]): SettingsSearchEntry[] {
  // Leaves out settings whose section isn't shown at the moment.
  const known = index.flatMap((entry): SettingsSearchEntry[] => {
    const section = document.getElementById(entry.id);
    return section ? [{ ...entry, text: textOf(section) }] : [];
  });
  const shown = shownSettings();
  // The index is in English, so in other languages the names on the pages are preferred.
  const [first, others] = i18n.language === DEFAULT_UI_LANGUAGE ? [known, shown] : [shown, known];
  const found = matchSettings(query, [...first, ...others]);
  const preferred = new Set(found.filter((entry) => first.includes(entry)).map(({ id }) => id));
  return found.filter((entry) => first.includes(entry) || !preferred.has(entry.id));
}
