import {
  isRecord,
  type ResponseContentItem,
  type ToolEventContent,
  type ToolPayload,
} from "../../../contract";
import { toolCallIdOf } from "../../engine";

/** A call that starts an agent, with its latest data. */
export interface SubagentCall {
  toolCallId: string;
  payload: ToolPayload;
}

export const isSpawnAgentEvent = (
  item: ResponseContentItem | undefined,
): item is ResponseContentItem & { type: "tool_event"; content: ToolEventContent } =>
  item?.type === "tool_event" && isRecord(item.content) && item.content.toolName === "SpawnAgent";

/** The calls that start agents, one after another from this index on. Null if one stands right before it. */
export function collectSubagentCalls(
  items: readonly ResponseContentItem[],
  start: number,
): SubagentCall[] | null {
  if (isSpawnAgentEvent(items[start - 1])) return null;
  const calls = new Map<string, ToolEventContent>();
  for (let index = start; isSpawnAgentEvent(items[index]); index++) {
    const { content } = items[index] as { content: ToolEventContent };
    const key = toolCallIdOf(content) ?? `tool-${index}`;
    const known = calls.get(key);
    if (!known || (content.eventType === "result" && known.eventType !== "result")) calls.set(key, content);
  }
  return [...calls].map(([toolCallId, { payload }]) => ({
    toolCallId,
    payload: isRecord(payload) ? payload : {},
  }));
}
