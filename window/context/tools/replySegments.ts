import type { ResponseContentItem, ToolEventContent } from "../../../contract";

/** What the end of a reply tells: whether something is missing, and its last words. */

type Segments = readonly ResponseContentItem[] | null | undefined;
type SegmentTypes = ReadonlySet<string>;

export const eventsOf = (segments: readonly ResponseContentItem[]): ToolEventContent[] =>
  segments.flatMap((segment) => {
    if (segment.type === "tool_event") return segment.content;
    if (segment.type !== "tool_group" || !Array.isArray(segment.content.tools)) return [];
    return segment.content.tools.flatMap(({ data }) => data ?? []);
  });

/** A call was begun and nothing came back. */
export function hasUnmatchedToolCall(segments: Segments): boolean {
  const idsOf = (...types: string[]) =>
    (segments ?? []).flatMap((segment) =>
      segment.type === "tool_event" && types.includes(segment.content.eventType)
        ? segment.content.toolCallId || []
        : [],
    );
  const answered = new Set(idsOf("result"));
  return idsOf("start", "call").some((id) => !answered.has(id));
}

export function segmentText(segment: ResponseContentItem): string {
  if (segment.type === "raw_text") return typeof segment.content === "string" ? segment.content : "";
  return segment.type === "reasoning_block" ? reasoningBodies(segment.content.reasoningText) : "";
}

export const reasoningBodies = (parts: readonly { body?: unknown }[] | null | undefined): string =>
  Array.isArray(parts) ? parts.map(({ body }) => (typeof body === "string" ? body : "")).join("") : "";

function trailingRun(segments: Segments, types: SegmentTypes): readonly ResponseContentItem[] {
  const list = segments ?? [];
  return list.slice(list.findLastIndex(({ type }) => !types.has(type)) + 1);
}

export const trailingSegmentsText = (segments: Segments, types: SegmentTypes): string =>
  trailingRun(segments, types).map(segmentText).join("");
