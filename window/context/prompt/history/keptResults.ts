import type { AssistantMessageData } from "../../../../contract";
import { selectTailFloorToolCallIds } from "../../budget/tailFloor";
import type { TailFloor } from "../../budget/types";
import { listReplyCalls } from "./toolEvents";

const WORKING_TAIL_KEEP_LAST = 4;

export interface TurnPlace {
  isActiveAssistantTurn: boolean;
  isMostRecentAssistantTurn: boolean;
}

/** The calls whose results go to the model whole: what it works with now, and the end of what it did last. */
export function buildKeepFullToolCallIds(
  data: AssistantMessageData,
  {
    stripToolResults,
    isActiveAssistantTurn,
    isMostRecentAssistantTurn,
    activeTailFloor,
  }: TurnPlace & { stripToolResults?: boolean; activeTailFloor?: TailFloor | null },
): ReadonlySet<string> {
  if (stripToolResults)
    return isActiveAssistantTurn ? selectTailFloorToolCallIds(data, activeTailFloor) : new Set();
  if (!isActiveAssistantTurn && !isMostRecentAssistantTurn) return new Set();
  const events = listReplyCalls(data.responseContent);
  const candidates = events.length
    ? events
    : (data.toolResults ?? []).map(({ tool_use_id, evicted }) => ({ toolCallId: tool_use_id, evicted }));
  const ids = candidates.flatMap(({ toolCallId, evicted }) => (toolCallId && !evicted ? toolCallId : []));
  return new Set(isActiveAssistantTurn ? ids : ids.slice(-WORKING_TAIL_KEEP_LAST));
}
