import type { AssistantMessageData, ResponseContentItem, ToolEventContent } from "../../../../contract";
import { isContextRecoveryEvent } from "../../budget/contextRecovery";
import { iterateContextUnits } from "../../budget/contextUnits";
import { shortResult, toldResult } from "../../tools/historyResult";
import { eventsOf } from "../../tools/replySegments";
import { isToolResultError } from "../../tools/toolErrors";

/** A call's result in full and in the short form for later requests. */
export interface ToldCall {
  event: ToolEventContent;
  whole: string;
  short: string;
  isError: boolean;
}

/** The results of each event. Events never change in place, so each is read only once. */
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

/** The reply's finished calls by the model. A call that was stored several times is returned once. */
export function callsOfReply(data: AssistantMessageData): ToolEventContent[] {
  const calls = new Map<string, ToolEventContent>();
  for (const unit of iterateContextUnits(data))
    for (const event of unit.endsOnToolResult ? unit.toolEvents : [])
      if (!event.synthetic && !isContextRecoveryEvent(event) && !calls.has(event.toolCallId))
        calls.set(event.toolCallId, event);
  return [...calls.values()];
}

/** Whether a reply has calls without ids, which only old replies have. */
export const hasCallsWithoutIds = (segments: readonly ResponseContentItem[] | undefined): boolean =>
  eventsOf(segments ?? []).some(
    ({ eventType, toolCallId, synthetic }) => eventType === "result" && !toolCallId && !synthetic,
  );
