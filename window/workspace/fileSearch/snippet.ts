import type { SearchOccurrence } from "./groupHits";

/** So much of a line is shown before what was found in it, which is in view also in a narrow panel. */
const LEAD = 10;
const CUT = "...";

/** A line around one occurrence, in three pieces: before it, the occurrence, and the rest. */
export function snippetOf({ content, startPos, length }: SearchOccurrence): [string, string, string] {
  if (startPos < 0) return [content, "", ""];
  const before = content.slice(0, startPos).trimStart();
  const lead = before.length > LEAD ? CUT + before.slice(CUT.length - LEAD) : before;
  return [lead, content.slice(startPos, startPos + length), content.slice(startPos + length)];
}
