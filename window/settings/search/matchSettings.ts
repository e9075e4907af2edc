import type { SettingsSearchEntry } from "./searchEntries";

/** Accents are often left out when typing. */
const wordsIn = (text: string): string[] =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .split(/[\s-]+/)
    .filter(Boolean);

/** Also where the text writes the word apart: "lmstudio" is in "LM Studio". */
function hasWord(text: string, word: string): boolean {
  const words = wordsIn(text);
  return words.some(
    (one, at) =>
      one.includes(word) ||
      words
        .slice(at, at + 3)
        .join("")
        .startsWith(word),
  );
}

/** A word that this share of the settings has tells nothing of what is looked for. */
const COMMON = 0.1;

/**
 * The settings whose names and keywords have all words of a query. Where there are none, those whose page has
 * them all; else those that are named by the query's rarest word: "open" and "at" tell nothing, "login" does.
 */
export function matchSettings<Entry extends SettingsSearchEntry>(
  query: string,
  index: readonly Entry[],
): readonly Entry[] {
  const words = wordsIn(query);
  // A single letter is part of nearly every keyword and page.
  const isNamed = ({ label, section, keywords }: Entry, word: string) =>
    [label, section, ...(word.length > 1 ? keywords : [])].some((text) => hasWord(text, word));
  const isTold = (entry: Entry, word: string) =>
    isNamed(entry, word) || (word.length > 1 && hasWord(entry.text ?? "", word));
  const withAll = (has: typeof isNamed) => index.filter((entry) => words.every((word) => has(entry, word)));
  const withRarest = () =>
    words
      .map((word) => index.filter((entry) => isNamed(entry, word)))
      .filter(({ length }) => length > 0 && length <= COMMON * index.length)
      .sort((a, b) => a.length - b.length)[0] ?? [];

  const wordsInLabel = ({ label }: Entry) => words.filter((word) => hasWord(label, word)).length;
  const ways = words.length > 0 ? [() => withAll(isNamed), () => withAll(isTold), withRarest] : [];
  for (const find of ways) {
    const found = find();
    if (found.length > 0) return found.toSorted((a, b) => wordsInLabel(b) - wordsInLabel(a));
  }
  return [];
}
