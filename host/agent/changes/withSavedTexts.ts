import { changesBetween } from "../../../contract/textChanges";
import { withOthersChanges } from "../../../contract/withOthersChanges";
import { readWords } from "../../fileChanges/withFormatOf";

const PATIENCE_MS = 500;

/** Returns the one of these texts of which `written` was made, that is the most similar one. */
function findSource(texts: readonly string[], written: string): string {
  const { words } = readWords(written);
  const distances = texts.map((text) =>
    changesBetween(readWords(text).words, words, PATIENCE_MS).reduce(
      (sum, { from, to, lines }) => sum + to - from + lines.length,
      0,
    ),
  );
  return texts[distances.lastIndexOf(Math.min(...distances))];
}

/**
 * Returns a file's text with what the user had saved in it and a program has written over. Each list in `saved` has the texts
 * that the file held one after another, until a program wrote it. The program may have read any of them. `isWhole` is false
 * if it has changed the same lines as the user, whose words are then missing.
 */
export function withSavedTexts(current: string, saved: readonly string[][]) {
  let [text, isWhole] = [current, true];
  for (const [index, texts] of saved.entries()) {
    const source = findSource(texts, saved[index + 1]?.[0] ?? current);
    const last = texts[texts.length - 1];
    if (source === last) continue;
    const merge = (othersWin: boolean) => withOthersChanges(last, source, text, othersWin);
    const whole = merge(false);
    isWhole &&= whole !== null;
    text = whole ?? merge(true) ?? text;
  }
  return { text, isWhole };
}
