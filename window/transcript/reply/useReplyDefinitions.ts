import { useMemo, useState } from "react";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { DefinitionFinder, type Definitions, toDefinitions } from "../markdown/definitions";

const linesByPart = new WeakMap<ResponseContentItem, string[]>();

/** The lines of a finished part that define links and notes. */
function linesOf(part: ResponseContentItem): string[] {
  if (part.type !== "raw_text") return [];
  const lines = linesByPart.get(part) ?? new DefinitionFinder().find(toDisplayText(part.content), false);
  linesByPart.set(part, lines);
  return lines;
}

/** The link targets and notes of the whole reply: a definition at its end applies to all texts before it. */
export function useReplyDefinitions(parts: readonly ResponseContentItem[], isLive: boolean): Definitions {
  const [finder] = useState(() => new DefinitionFinder());
  const lines = useMemo(() => {
    const growing = isLive ? parts.at(-1) : undefined;
    const lastLines = growing?.type === "raw_text" ? finder.find(toDisplayText(growing.content), true) : [];
    return [...parts.slice(0, growing && -1).flatMap(linesOf), ...lastLines].join("\n");
  }, [parts, isLive, finder]);
  return useMemo(() => toDefinitions(lines ? lines.split("\n") : []), [lines]);
}
