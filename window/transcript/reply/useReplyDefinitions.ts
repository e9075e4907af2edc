import { useMemo } from "react";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { type Definitions, findDefinitionLines, toDefinitions } from "../markdown/definitions";

const linesByPart = new WeakMap<ResponseContentItem, string[]>();

/** What a part defines; those before the last are read once. */
function linesOf(part: ResponseContentItem, isGrowing: boolean): string[] {
  if (part.type !== "raw_text") return [];
  const known = linesByPart.get(part);
  if (known && !isGrowing) return known;
  const lines = findDefinitionLines(toDisplayText(part.content), isGrowing);
  if (!isGrowing) linesByPart.set(part, lines);
  return lines;
}

/** A reply is one document, whatever the agent did between its texts: a note at its end counts from the start. */
export function useReplyDefinitions(parts: readonly ResponseContentItem[], isLive: boolean): Definitions {
  const lines = useMemo(
    () => parts.flatMap((part, index) => linesOf(part, isLive && index === parts.length - 1)).join("\n"),
    [parts, isLive],
  );
  return useMemo(() => toDefinitions(lines ? lines.split("\n") : []), [lines]);
}
