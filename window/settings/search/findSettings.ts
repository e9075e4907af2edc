import { DEFAULT_UI_LANGUAGE } from "../../../contract";
import { i18n } from "../../i18n";
import { matchSettings } from "./matchSettings";
import type { SettingsSearchEntry } from "./searchEntries";
import { shownSettings, textOf } from "./shownSettings";

/** Finds settings on the current pages, with the best match first. */
export function findSettings(
  query: string,
  index: readonly SettingsSearchEntry[],
): readonly SettingsSearchEntry[] {
  // Leaves out settings whose section isn't shown at the moment.
  const known = index.flatMap((entry): SettingsSearchEntry[] => {
    const section = document.getElementById(entry.id);
    return section ? [{ ...entry, text: textOf(section) }] : [];
  });
  const shown = shownSettings();
  if (i18n.language !== DEFAULT_UI_LANGUAGE) return matchSettings(query, namedAsShown(known, shown));
  const found = matchSettings(query, [...known, ...shown]);
  const preferred = new Set(found.filter((entry) => known.includes(entry)).map(({ id }) => id));
  return found.filter((entry) => known.includes(entry) || !preferred.has(entry.id));
}

/** The index is in English. In other languages its words only lead to the names on the pages. */
function namedAsShown(
  known: readonly SettingsSearchEntry[],
  shown: readonly SettingsSearchEntry[],
): readonly SettingsSearchEntry[] {
  const wordsFor = (sectionId: string) =>
    known
      .filter(({ id }) => id === sectionId)
      .flatMap(({ label, section, keywords }) => [label, section, ...keywords]);
  const areShown = new Set(shown.map(({ id }) => id));
  return [
    ...shown.map((entry) => (entry.text === undefined ? entry : { ...entry, keywords: wordsFor(entry.id) })),
    ...known.filter(({ id }) => !areShown.has(id)),
  ];
}
