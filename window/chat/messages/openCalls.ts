/*
 * Finds the tool calls in a reply, whether alone or in groups, and ends those that are still open.
 * stopOpenCalls walks the reply with changeCalls and builds each stopped call from withResult and
 * stoppedResult. The given data isn't changed.
 */
import type {
  AssistantMessageData,
  ResponseContentItem,
  ToolEventContent,
  ToolPayload,
} from "../../../contract";

export const callsOf = ({ responseContent = [] }: AssistantMessageData): ToolEventContent[] =>
  responseContent.flatMap((segment) => {
    if (segment.type === "tool_event") return segment.content;
    return segment.type === "tool_group" ? segment.content.tools.flatMap(({ data }) => data ?? []) : [];
  });

/** Applies `change` to each tool call of the reply. If it returns undefined, the call is removed. */
export function changeCalls(
  data: AssistantMessageData,
  change: (call: ToolEventContent) => ToolEventContent | undefined,
): AssistantMessageData {
  // Needs responseContent to be present, unlike callsOf. stopOpenCalls gets here after it found an
  // open call, so there the list exists.
  const responseContent = data.responseContent.flatMap((segment): ResponseContentItem | [] => {
    if (segment.type === "tool_event") {
      const content = change(segment.content);
      if (!content) return [];
      return content === segment.content ? segment : { ...segment, content };
    }
    if (segment.type !== "tool_group") return segment;
    const tools = segment.content.tools.flatMap((tool) => {
      // A tool without data is removed as well, and change isn't called for it.
      const changed = tool.data && change(tool.data);
      return changed ? { ...tool, data: changed } : [];
    });
    // The group is rebuilt with a new count, and stays even if no tool is left in it.
    return { ...segment, content: { tools, toolCount: tools.length } };
  });
  return { ...data, responseContent };
}

/**
 * Fields of the result replace those of the call with the same name, and the call's other payload
 * fields stay.
 */
export const withResult = (call: ToolEventContent, result: ToolPayload): ToolEventContent => ({
  ...call,
  eventType: "result",
  evicted: false,
  payload: { ...call.payload, ...result, eventType: "result" },
});

export const stoppedResult = (error: string, printed: string | undefined): ToolPayload => ({
  error,
  ending: "stopped",
  ...(printed && { printed }),
});

export const hasOpenCalls = (data: AssistantMessageData): boolean =>
  callsOf(data).some(({ eventType }) => eventType === "call" || eventType === "start");

/** Ends a finished reply's running calls as stopped, and removes calls that were only announced. */
export function stopOpenCalls(data: AssistantMessageData, why: string): AssistantMessageData {
  if (!hasOpenCalls(data)) return data;
  return changeCalls(data, (call) => {
    // From a start, a call and a result, this removes the first, turns the second into a stopped
    // result with its output so far, and keeps the third as it is.
    if (call.eventType === "start") return undefined;
    return call.eventType === "call" ? withResult(call, stoppedResult(why, call.payload?.liveOutput)) : call;
  });
}
