import { isOutlineTool, type ToolEventContent } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { getChatTextContent } from "../text/messageText";
import type { HistoryOptions } from "../types";
import { callsOfReply, readCall } from "./toolEvents";

/** How many long results of the turn before the running one are sent in full. */
const KEPT_LAST = 4;

/** Groups replies by turn. A message that the user sent into a running turn splits its reply into two. */
function turnsOf(replies: readonly AssistantMessage[]): AssistantMessage[][] {
  const turns: AssistantMessage[][] = [];
  let goesOn = false;
  for (const reply of replies) {
    if (goesOn) turns.at(-1)?.push(reply);
    else turns.push([reply]);
    goesOn = reply.messageData.isContinuation === true;
  }
  return turns;
}

export interface FullParts {
  /** the ids of calls whose results are sent in full */
  results: ReadonlySet<string>;
  /** the replies whose thoughts are sent */
  thoughts: ReadonlySet<AssistantMessage>;
}

/**
 * Selects what is sent in full: the whole running turn, and the last long results and the thoughts of the turn
 * before. Short notes replace all other results, and later requests don't change them again.
 */
export function selectFullParts(
  replies: readonly AssistantMessage[],
  { activeAssistantMessageId: activeId, stripToolResults }: HistoryOptions,
  /** the reply with a call that was answered after its turn, so the model hasn't read the result yet */
  resumedId?: string | null,
): FullParts {
  const turns = turnsOf(replies);
  const isRunning = (turn: AssistantMessage[]) => turn.some(({ id }) => id === activeId || id === resumedId);
  const running = turns.filter(isRunning).flat();
  const callsOf = (turn: readonly AssistantMessage[]) =>
    turn.flatMap(({ messageData }) => callsOfReply(messageData));
  // Whether the prompt contains the turn. A turn that was stopped before the model wrote anything is left out.
  const isTold = (turn: readonly AssistantMessage[]) =>
    callsOf(turn).length > 0 || turn.some((reply) => getChatTextContent(reply).trim());
  const before = turns.findLast((turn) => !isRunning(turn) && isTold(turn)) ?? [];
  // Only the newest outline of a web page is sent in full, since an older one would mislead the model.
  const outline = callsOf(before).findLast(({ toolName }) => isOutlineTool(toolName));
  const isLong = (event: ToolEventContent) =>
    !event.evicted &&
    readCall(event).short !== readCall(event).whole &&
    (event === outline || !isOutlineTool(event.toolName));
  const results = stripToolResults
    ? []
    : [...callsOf(running), ...callsOf(before).filter(isLong).slice(-KEPT_LAST)].map(
        ({ toolCallId }) => toolCallId,
      );
  return { results: new Set(results), thoughts: new Set([...running, ...before]) };
}
