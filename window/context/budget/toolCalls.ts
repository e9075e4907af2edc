import {
  type AssistantMessageData,
  isRecord,
  type StoredToolResult,
  type ToolEventContent,
} from "../../../contract";
import type { ToolCallOfReply } from "../../chat";
import { isToolResultError } from "../tools/toolErrors";
import { toolUsesById } from "./contextUnits";

export type ToolCallRecord = ToolCallOfReply;

const callLists = new WeakMap<AssistantMessageData, ToolCallRecord[]>();

/** The reply's tool calls with their results, in the order in which they stand there. */
export function collectToolCallsOfMessage(data: AssistantMessageData): ToolCallRecord[] {
  const known = callLists.get(data);
  if (known) return known;
  const calls = readToolCalls(data);
  callLists.set(data, calls);
  return calls;
}

function readToolCalls(data: AssistantMessageData): ToolCallRecord[] {
  const uses = toolUsesById(data);
  const stored = new Map((data.toolResults ?? []).map((result) => [result.tool_use_id, result]));
  const inputOf = (id: string) => {
    const input = uses.get(id)?.input;
    return input && (isRecord(input) ? input : {});
  };
  const fromEvent = (event: ToolEventContent): Omit<ToolCallRecord, "ordinal"> => ({
    toolCallId: event.toolCallId || undefined,
    toolName: event.toolName || uses.get(event.toolCallId)?.name,
    args: event.payload?.args ?? inputOf(event.toolCallId),
    resultPayload: event.payload,
    evicted: event.evicted === true,
    isError: isToolResultError(event.payload),
  });
  const fromStored = (result: StoredToolResult): Omit<ToolCallRecord, "ordinal"> => ({
    toolCallId: result.tool_use_id || undefined,
    toolName: uses.get(result.tool_use_id)?.name,
    args: inputOf(result.tool_use_id),
    resultPayload: result.content,
    outputFile: result.outputFile,
    evicted: result.evicted === true,
    isError: result.is_error === true,
  });

  const seen = new Set<string>();
  return [...resultEvents(data).map(fromEvent), ...(data.toolResults ?? []).map(fromStored)]
    .map((call, ordinal) => ({ ...call, ordinal }))
    .filter(({ toolCallId }) => {
      if (!toolCallId) return true;
      const isNew = !seen.has(toolCallId);
      seen.add(toolCallId);
      return isNew;
    })
    .map((call) => completed(call, stored.get(call.toolCallId ?? "")));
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

/** Adds what the call's event lacks, from the result that was stored in the provider's own form. */
const completed = (call: ToolCallRecord, stored: StoredToolResult | undefined): ToolCallRecord =>
  stored
    ? {
        ...call,
        outputFile: call.outputFile || stored.outputFile,
        evicted: call.evicted || stored.evicted === true,
        isError: call.isError || stored.is_error === true,
        resultPayload: call.resultPayload ?? stored.content,
      }
    : call;
