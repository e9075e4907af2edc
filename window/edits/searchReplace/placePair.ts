import { fileSystemService } from "../../files";
import { applyStrategyCascade, holds } from "./applyStrategyCascade";
import type { SearchReplacePair } from "./types";

/** HTML character references. `&region` without a semicolon is ordinary code. */
const REFERENCE = /&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi;
const decode = (text: string) => text.replace(REFERENCE, (name) => fileSystemService.decodeHtml(name));

interface Placed {
  text: string;
  /** whether the file only contains a similar text */
  isGuess: boolean;
}

/** Applies a pair to a file's text, both with LF line endings. Undefined if the search text isn't found. */
export function placePair(written: SearchReplacePair, fileText: string): Placed | undefined {
  const pair = unescaped(written, fileText);
  const byLines = replaceLines(pair, fileText);
  if (byLines !== undefined) return { text: byLines, isGuess: false };
  // The first line of a search text often lacks its indentation, so outer white space is ignored from here on.
  const text = applyStrategyCascade(pair.search.trim(), pair.replace.trim(), fileText);
  if (text === undefined) return undefined;
  return { text, isGuess: !withoutSpace(fileText).includes(withoutSpace(pair.search)) };
}

const withoutSpace = (text: string) => text.replace(/\s+/g, "");

/** Some models write `<` as `&lt;`. Such references are decoded unless the file itself contains them. */
function unescaped(pair: SearchReplacePair, fileText: string): SearchReplacePair {
  const references = pair.search.match(REFERENCE);
  if (!references || holds(fileText, pair.search.trim())) return pair;
  const decoded = { search: decode(pair.search), replace: decode(pair.replace) };
  const isEscaped =
    holds(fileText, decoded.search.trim()) || !references.some((name) => fileText.includes(name));
  return isEscaped ? decoded : pair;
}

/**
 * Replaces whole lines that match exactly, including the white space around them. The replacement may change the first
 * line's indentation, and lines with an empty replacement are removed with their line break.
 */
function replaceLines({ search, replace }: SearchReplacePair, fileText: string): string | undefined {
  if (replace && search === search.trim() && replace === replace.trim()) return undefined;
  let text = "";
  let done = 0;
  for (let place = fileText.indexOf(search); place >= 0; place = fileText.indexOf(search, place + 1)) {
    const end = place + search.length;
    const isWhole = [fileText[place - 1], fileText[end]].every((beside) => (beside ?? "\n") === "\n");
    if (place < done || !isWhole) continue;
    text += fileText.slice(done, place) + replace;
    done = replace ? end : end + 1;
  }
  return done ? text + fileText.slice(done) : undefined;
}
