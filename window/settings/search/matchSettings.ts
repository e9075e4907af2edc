import type { SettingsSearchEntry } from "./searchEntries";

/** The settings that a query finds: those named so first, then those found by their section or a keyword. */
export function matchSettings(
  query: string,
  index: readonly SettingsSearchEntry[],
): readonly SettingsSearchEntry[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  const has = (text: string) => text.toLowerCase().includes(wanted);
  const byLabel: SettingsSearchEntry[] = [];
  const byRest: SettingsSearchEntry[] = [];
  for (const entry of index) {
    if (has(entry.label)) byLabel.push(entry);
    // a single letter is part of nearly every keyword
    else if (has(entry.section) || (wanted.length > 1 && entry.keywords.some(has))) byRest.push(entry);
  }
  return [...byLabel, ...byRest];
}
