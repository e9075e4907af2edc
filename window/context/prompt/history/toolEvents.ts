import type { AssistantMessageData, ResponseContentItem, ToolEventContent } from "../../../../contract";
import { isContextRecoveryEvent } from "../../budget/contextRecovery";
import { iterateContextUnits } from "../../budget/contextUnits";
import { shortResult, toldResult } from "../../tools/historyResult";
import { eventsOf } from "../../tools/replySegments";
import { isToolResultError } from "../../tools/toolErrors";

/** A call's result in both forms in which later requests can tell it. */
export interface ToldCall {
  event: ToolEventContent;
  whole: string;
  short: string;
  isError: boolean;
}

/** Events are never changed in place, so each is read once. */
const toldCalls = new WeakMap<ToolEventContent, ToldCall>();

export function readCall(event: ToolEventContent): ToldCall {
  const known = toldCalls.get(event);
  if (known) return known;
  const { payload } = event;
  const whole = toldResult(payload);
  const isError = isToolResultError(payload);
  const short = shortResult({
    toolName: event.toolName || "unknown",
    args: payload?.args ?? {},
    text: whole,
    payload,
    isError,
  });
  const call = { event, whole, short, isError };
  toldCalls.set(event, call);
  return call;
}

/** The finished calls of a reply that the model made, each once, however often it is on record. */
export function callsOfReply(data: AssistantMessageData): ToolEventContent[] {
  const calls = new Map<string, ToolEventContent>();
  for (const unit of iterateContextUnits(data))
    for (const event of unit.endsOnToolResult ? unit.toolEvents : [])
      if (!event.synthetic && !isContextRecoveryEvent(event) && !calls.has(event.toolCallId))
        calls.set(event.toolCallId, event);
  return [...calls.values()];
}

/** Old replies hold calls that can't be told apart. */
export const hasCallsWithoutIds = (segments: readonly ResponseContentItem[] | undefined): boolean =>
  eventsOf(segments ?? []).some(
    ({ eventType, toolCallId, synthetic }) => eventType === "result" && !toolCallId && !synthetic,
  );
