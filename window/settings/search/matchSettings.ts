import type { SettingsSearchEntry } from "./searchEntries";

/** Accents are often left out when typing. */
export const searchable = (text: string): string =>
  text.trim().normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** The settings that a query finds: those named so first, then those found by their section or a keyword. */
export function matchSettings(
  query: string,
  index: readonly SettingsSearchEntry[],
): readonly SettingsSearchEntry[] {
  const wanted = searchable(query);
  if (!wanted) return [];
  const has = (text: string) => searchable(text).includes(wanted);
  const byLabel: SettingsSearchEntry[] = [];
  const byRest: SettingsSearchEntry[] = [];
  for (const entry of index) {
    if (has(entry.label)) byLabel.push(entry);
    // a single letter is part of nearly every keyword
    else if (has(entry.section) || (wanted.length > 1 && entry.keywords.some(has))) byRest.push(entry);
  }
  return [...byLabel, ...byRest];
}
