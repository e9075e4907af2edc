/*
 * Marks tool results of a reply as evicted, and collects the ids of those that carry the mark.
 * Marking doesn't change the given reply: objects on the way to a new mark are copied, and
 * segments and results without one stay the same objects, so callers can tell by identity what
 * changed.
 */
import type {
  AssistantMessageData,
  ResponseContentItem,
  StoredToolResult,
  ToolEventContent,
} from "../../../contract";

/**
 * To save space, prompts contain a short text in place of an old tool result. The reply keeps the result,
 * marked as evicted. A result can be stored in three places, and each has its own mark.
 */

type MarkableEvent = Pick<ToolEventContent, "eventType" | "toolCallId" | "evicted">;

/**
 * Yields the events themselves, not copies, from single calls and from groups. The entries of
 * toolResults have another shape, so they are read separately.
 */
function* resultEvents(segments: readonly ResponseContentItem[]): Generator<MarkableEvent> {
  for (const segment of segments) {
    if (segment.type === "tool_event") yield segment.content;
    if (segment.type === "tool_group") for (const { data } of segment.content.tools) yield data;
  }
}

export function collectEvictedToolCallIds(data: AssistantMessageData): Set<string> {
  const ids = new Set<string>();
  for (const event of resultEvents(data.responseContent ?? []))
    if (event.eventType === "result" && event.evicted && event.toolCallId) ids.add(event.toolCallId);
  for (const { tool_use_id, evicted } of data.toolResults ?? []) if (evicted) ids.add(tool_use_id);
  return ids;
}

export interface MarkedReply {
  /** the same object if nothing changed */
  data: AssistantMessageData;
  /** the ids of all results found, including those that were already marked */
  matchedIds: Set<string>;
  changed: boolean;
}

export function markToolResultsEvictedInData(
  data: AssistantMessageData,
  ids: ReadonlySet<string>,
  stubMedia: (content: unknown) => unknown,
): MarkedReply {
  const matchedIds = new Set<string>();
  let changed = false;
  const markEvent = <Event extends MarkableEvent>(event: Event): Event => {
    // Events of another type are left alone, even if their id is asked for.
    if (event.eventType !== "result" || !ids.has(event.toolCallId)) return event;
    matchedIds.add(event.toolCallId);
    // The id is noted before this check, so a result marked earlier counts as found but not as a
    // change.
    if (event.evicted) return event;
    changed = true;
    return { ...event, evicted: true };
  };
  const markResult = (result: StoredToolResult): StoredToolResult => {
    if (!ids.has(result.tool_use_id)) return result;
    matchedIds.add(result.tool_use_id);
    if (result.evicted) return result;
    changed = true;
    // Here the content goes through stubMedia as well. The events above get just the mark.
    return { ...result, evicted: true, content: stubMedia(result.content) };
  };
  const markSegment = (segment: ResponseContentItem): ResponseContentItem => {
    if (segment.type === "tool_event") {
      const content = markEvent(segment.content);
      return content === segment.content ? segment : { ...segment, content };
    }
    if (segment.type !== "tool_group") return segment;
    const tools = segment.content.tools.map((tool) => {
      const event = markEvent(tool.data);
      return event === tool.data ? tool : { ...tool, data: event };
    });
    // The map gives a new list even if no tool changed, so the tools are compared one by one to
    // keep the old segment.
    return tools.every((tool, index) => tool === segment.content.tools[index])
      ? segment
      : { ...segment, content: { ...segment.content, tools } };
  };

  const responseContent = (data.responseContent ?? []).map(markSegment);
  const toolResults = data.toolResults?.map(markResult);
  return {
    data: changed ? { ...data, responseContent, ...(toolResults && { toolResults }) } : data,
    matchedIds,
    changed,
  };
}
