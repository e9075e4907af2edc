import type { SettingsSearchEntry } from "./searchEntries";

/** Accents are often left out when typing. */
const searchable = (text: string): string => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

export const wordsIn = (query: string): string[] =>
  searchable(query)
    .split(/[\s-]+/)
    .filter(Boolean);

export const hasWord = (text: string, word: string): boolean => searchable(text).includes(word);

/**
 * The settings that fit all words of a query: those named so first, then those found by their section or a keyword.
 */
export function matchSettings(
  query: string,
  index: readonly SettingsSearchEntry[],
): readonly SettingsSearchEntry[] {
  const words = wordsIn(query);
  if (words.length === 0) return [];
  const byLabel: SettingsSearchEntry[] = [];
  const byRest: SettingsSearchEntry[] = [];
  for (const entry of index) {
    const { label, section, keywords } = entry;
    const fits = (word: string) =>
      [label, section].some((text) => hasWord(text, word)) ||
      // a single letter is part of nearly every keyword
      (word.length > 1 && keywords.some((keyword) => hasWord(keyword, word)));
    if (words.every((word) => hasWord(label, word))) byLabel.push(entry);
    else if (words.every(fits)) byRest.push(entry);
  }
  return [...byLabel, ...byRest];
}
