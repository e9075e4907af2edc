import type { ResponseContentItem, ToolPayload } from "../../../../contract";
import { condenseImageToolResultToStub } from "../../tools/historyResult";
import { jsonText } from "../../tools/jsonText";
import { eventsOf } from "../../tools/replySegments";
import { stubMediaInToolResult } from "../../tools/resultImages";
import { isToolResultError, toolErrorMessage, toolErrorResultJson } from "../../tools/toolErrors";

/** A tool call of a reply, put together from its events. */
export interface ReplyToolEvent {
  toolCallId: string;
  name: string;
  /** as text */
  args: string;
  /** absent while nothing came back */
  result?: string;
  evicted?: boolean;
  isError?: boolean;
}

/** The result itself, whatever field it came in; pictures give way to texts. */
export function resultOfPayload(payload: ToolPayload | undefined): unknown {
  const error = toolErrorMessage(payload);
  if (error !== undefined) return toolErrorResultJson(error, payload?.printed);
  const result = payload?.raw ?? payload?.result ?? payload?.summary ?? payload?.output ?? "";
  return Array.isArray(result)
    ? (condenseImageToolResultToStub(result) ?? result)
    : stubMediaInToolResult(result);
}

/** The calls that `extractToolEventsFromSegments` gives, without their texts. */
export function listReplyCalls(
  segments: readonly ResponseContentItem[] | undefined,
): { toolCallId: string; evicted?: boolean }[] {
  const calls = new Map<string, { toolCallId: string; evicted?: boolean }>();
  for (const { eventType, toolCallId = "", synthetic, evicted } of eventsOf(segments ?? [])) {
    if (synthetic || !(eventType === "result" || (eventType === "call" && toolCallId))) continue;
    calls.set(toolCallId, { toolCallId, evicted: evicted || calls.get(toolCallId)?.evicted });
  }
  return [...calls.values()];
}

export function extractToolEventsFromSegments(segments: readonly ResponseContentItem[]): ReplyToolEvent[] {
  const events = new Map<string, ReplyToolEvent>();
  for (const { eventType, toolCallId = "", toolName, payload, synthetic, evicted } of eventsOf(segments)) {
    if (synthetic) continue;
    if (eventType === "call" && toolCallId) {
      const args = typeof payload === "string" ? payload : jsonText(payload?.args ?? payload ?? {});
      events.set(toolCallId, { ...events.get(toolCallId), toolCallId, name: toolName || "unknown", args });
    }
    if (eventType !== "result") continue;
    const result = resultOfPayload(payload);
    const begun = events.get(toolCallId) ?? {
      toolCallId,
      name: toolName || payload?.name || payload?.displayName || "unknown",
      args: jsonText(payload?.args ?? {}),
    };
    events.set(toolCallId, {
      ...begun,
      result: typeof result === "string" ? result : jsonText(result),
      ...(evicted && { evicted }),
      ...(isToolResultError(payload) && { isError: true }),
    });
  }
  return [...events.values()];
}
