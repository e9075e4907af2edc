/*
 * Joins the results in a reply with the tool calls they answer, giving one record per call id.
 * Results are read from the events in the response content and then from `toolResults`, and both
 * go through the same `add` step. That step takes a missing name or input from the matching tool
 * use.
 */
import { type AssistantMessageData, isRecord, type ToolEventContent } from "../../../contract";
import { toolUsesById } from "./contextUnits";

interface AnsweredCall {
  toolCallId: string;
  toolName?: string;
  args?: Record<string, unknown>;
  resultPayload?: unknown;
  evicted: boolean;
}

/** The reply's tool calls that have a result, in the order of the results. */
export function collectToolCallsOfMessage(data: AssistantMessageData): AnsweredCall[] {
  const uses = toolUsesById(data);
  const calls = new Map<string, AnsweredCall>();
  const add = (toolCallId: string, { toolName, args, resultPayload, evicted }: Partial<AnsweredCall>) => {
    const known = calls.get(toolCallId);
    const use = uses.get(toolCallId);
    const input = isRecord(use?.input) ? use.input : undefined;
    // A repeated id keeps its first record and place; only `evicted` can still change, and only to
    // true. An empty id is dropped.
    if (known) known.evicted ||= evicted === true;
    else if (toolCallId)
      calls.set(toolCallId, {
        toolCallId,
        toolName: toolName || use?.name,
        args: args ?? input,
        resultPayload,
        evicted: evicted === true,
      });
  };
  for (const { toolCallId, toolName, payload, evicted } of resultEvents(data))
    add(toolCallId, { toolName, args: payload?.args, resultPayload: payload, evicted });
  // Runs second, so for an id found in both places the event's payload stays.
  for (const { tool_use_id, content, evicted } of data.toolResults ?? [])
    add(tool_use_id, { resultPayload: content, evicted });
  return [...calls.values()];
}

const resultEvents = (data: AssistantMessageData): ToolEventContent[] =>
  (data.responseContent ?? []).flatMap((segment) => {
    const events: (ToolEventContent | undefined)[] =
      segment.type === "tool_event"
        ? [segment.content]
        : segment.type === "tool_group" && Array.isArray(segment.content.tools)
          ? segment.content.tools.map((tool) => tool.data)
          : [];
    return events.filter((event) => event !== undefined).filter(({ eventType }) => eventType === "result");
  });
