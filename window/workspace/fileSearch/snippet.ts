import type { SearchOccurrence } from "./groupHits";

/** So much of a line is shown before what was found in it. */
const LEAD = 20;
const CUT = "...";

/** A line around one occurrence, in three pieces: before it, the occurrence, and the rest. */
export function snippetOf({ content, startPos, length }: SearchOccurrence): [string, string, string] {
  if (startPos < 0) return [content, "", ""];
  const from = startPos > LEAD ? startPos - LEAD + CUT.length : 0;
  const before = (from > 0 ? CUT : "") + content.slice(from, startPos);
  return [before, content.slice(startPos, startPos + length), content.slice(startPos + length)];
}
