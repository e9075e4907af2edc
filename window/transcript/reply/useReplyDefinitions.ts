import { useMemo, useState } from "react";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { DefinitionFinder, type Definitions, toDefinitions } from "../markdown/definitions";

const linesByPart = new WeakMap<ResponseContentItem, string[]>();

/** What a part defines that doesn't change any more. */
function linesOf(part: ResponseContentItem): string[] {
  if (part.type !== "raw_text") return [];
  const lines = linesByPart.get(part) ?? new DefinitionFinder().find(toDisplayText(part.content), false);
  linesByPart.set(part, lines);
  return lines;
}

/** A reply is one document, whatever the agent did between its texts: a note at its end counts from the start. */
export function useReplyDefinitions(parts: readonly ResponseContentItem[], isLive: boolean): Definitions {
  const [finder] = useState(() => new DefinitionFinder());
  const lines = useMemo(() => {
    const growing = isLive ? parts.at(-1) : undefined;
    const lastLines = growing?.type === "raw_text" ? finder.find(toDisplayText(growing.content), true) : [];
    return [...parts.slice(0, growing && -1).flatMap(linesOf), ...lastLines].join("\n");
  }, [parts, isLive, finder]);
  return useMemo(() => toDefinitions(lines ? lines.split("\n") : []), [lines]);
}
