export interface SearchOptions {
  isRegex: boolean;
  isCaseSensitive: boolean;
}

/** The pattern that finds the term, or null if the term isn't a valid regular expression. */
export function searchPattern(term: string, { isRegex, isCaseSensitive }: SearchOptions): RegExp | null {
  const source = isRegex ? term : term.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  try {
    return new RegExp(source, isCaseSensitive ? "g" : "gi");
  } catch {
    return null;
  }
}

interface TextPart {
  text: string;
  isMatch: boolean;
  start: number;
}

/** Splits a text into the matches of the pattern and the parts between them. */
export function splitByPattern(text: string, pattern: RegExp | null): TextPart[] {
  const parts: TextPart[] = [];
  let at = 0;
  const add = (end: number, isMatch: boolean) => {
    if (end > at) parts.push({ text: text.slice(at, end), isMatch, start: at });
    at = end;
  };
  for (const match of pattern ? text.matchAll(pattern) : []) {
    add(match.index, false);
    add(match.index + match[0].length, true);
  }
  add(text.length, false);
  return parts;
}
