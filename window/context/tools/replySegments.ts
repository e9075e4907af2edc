/*
 * Reads the tool events and the text out of a reply's segments, accepting stored segments whose
 * fields are missing or malformed.
 */
import type { ResponseContentItem, ToolEventContent } from "../../../contract";

export const eventsOf = (segments: readonly ResponseContentItem[]): ToolEventContent[] =>
  segments.flatMap((segment) => {
    // Single events and grouped ones come out as one flat list in reply order. Group entries
    // without data are skipped.
    if (segment.type === "tool_event") return segment.content;
    if (segment.type !== "tool_group" || !Array.isArray(segment.content.tools)) return [];
    return segment.content.tools.flatMap(({ data }) => data ?? []);
  });

/**
 * Tool segments give "", so callers can join the texts of all segments.
 */
export function segmentText(segment: ResponseContentItem): string {
  if (segment.type === "raw_text") return typeof segment.content === "string" ? segment.content : "";
  return segment.type === "reasoning_block" ? reasoningBodies(segment.content.reasoningText) : "";
}

export const reasoningBodies = (parts: readonly { body?: unknown }[] | null | undefined): string =>
  Array.isArray(parts) ? parts.map(({ body }) => (typeof body === "string" ? body : "")).join("") : "";
