import type { SearchOccurrence } from "./groupHits";

/** At most this many characters of a line are shown before the match, so that it's visible in a narrow panel. */
const LEAD = 10;
const CUT = "...";

/** Splits a line into the part before the match, the match, and the rest. */
export function snippetOf({ content, startPos, length }: SearchOccurrence): [string, string, string] {
  if (startPos < 0) return [content, "", ""];
  const before = content.slice(0, startPos).trimStart();
  const lead = before.length > LEAD ? CUT + before.slice(CUT.length - LEAD) : before;
  return [lead, content.slice(startPos, startPos + length), content.slice(startPos + length)];
}
