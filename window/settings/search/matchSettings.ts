import type { SettingsSearchEntry } from "./searchEntries";

/** Splits a text into words without accents, which users often leave out. */
const wordsIn = (text: string): string[] =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .split(/[\s-]+/)
    .filter(Boolean);

/** Also finds a word that the text writes as two: "lmstudio" matches "LM Studio". */
const beginsWord = (text: string, word: string): boolean =>
  wordsIn(text).some((_, at, words) =>
    words
      .slice(at, at + 3)
      .join("")
      .startsWith(word),
  );

const hasWord = (text: string, word: string): boolean =>
  wordsIn(text).some((one) => one.includes(word)) || beginsWord(text, word);

/** A word that occurs in a larger share of the settings is too common to search by. */
const COMMON = 0.1;

/**
 * Finds the settings whose names and keywords contain all words of a query. If there are none, it searches the texts of
 * their sections too. If that fails, only the query's rarest word counts.
 */
export function matchSettings<Entry extends SettingsSearchEntry>(
  query: string,
  index: readonly Entry[],
): readonly Entry[] {
  const words = wordsIn(query);
  // Single letters are only searched in names, because nearly every keyword contains them.
  // Within a keyword they'd find too much as well: "hell" is in "shell".
  const isNamed = ({ label, section, keywords }: Entry, word: string) =>
    [label, section].some((text) => hasWord(text, word)) ||
    (word.length > 1 && keywords.some((text) => beginsWord(text, word)));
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
