/*
 * Applies edits one after another. Each position refers to the text as the edits before it left
 * it.
 */
import type { TextChange } from "../../../contract";

/** Cuts the text into pieces, so that a large one isn't copied for each letter. */
export function applyChanges(text: string, changes: readonly TextChange[]): string {
  const pieces = [text];
  for (const { at, removed, added } of changes) {
    let first = 0;
    let start = at;
    for (let length = pieces[0]?.length ?? 0; first < pieces.length && start > length; ) {
      start -= length;
      length = pieces[++first]?.length ?? 0;
    }
    let last = first;
    let end = start + removed;
    for (let length = pieces[first]?.length ?? 0; last < pieces.length && end > length; ) {
      end -= length;
      length = pieces[++last]?.length ?? 0;
    }
    // Replacing "c" in "abcd" by "X" leaves the pieces "ab", "X" and "d". Empty pieces are
    // dropped, and an `at` beyond the end appends.
    const changed = [pieces[first]?.slice(0, start), added, pieces[last]?.slice(end)];
    pieces.splice(first, last - first + 1, ...changed.filter((piece): piece is string => Boolean(piece)));
  }
  return pieces.join("");
}
