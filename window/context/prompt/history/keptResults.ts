import { isOutlineTool, type ToolEventContent } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { getChatTextContent } from "../text/messageText";
import type { HistoryOptions } from "../types";
import { callsOfReply, readCall } from "./toolEvents";

/** How many long results of the turn before the running one go to the model in full. */
const KEPT_LAST = 4;

/** The replies of each turn: a message that was sent into a turn parts its reply in two. */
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

/** What of the replies goes to the model in full. */
export interface FullParts {
  /** the calls whose results do */
  results: ReadonlySet<string>;
  /** the replies whose thoughts do */
  thoughts: ReadonlySet<AssistantMessage>;
}

/**
 * Selects what goes to the model in full: the whole running turn, and of the one before it the last long results
 * and the thoughts. All other results give way to notes, once and for good.
 */
export function selectFullParts(
  replies: readonly AssistantMessage[],
  { activeAssistantMessageId: activeId, stripToolResults }: HistoryOptions,
  /** a call of this reply was answered after its turn, so the model hasn't read the result yet */
  resumedId?: string | null,
): FullParts {
  const turns = turnsOf(replies);
  const isRunning = (turn: AssistantMessage[]) => turn.some(({ id }) => id === activeId || id === resumedId);
  const running = turns.filter(isRunning).flat();
  const callsOf = (turn: readonly AssistantMessage[]) =>
    turn.flatMap(({ messageData }) => callsOfReply(messageData));
  // Whether a turn is in the prompt at all. One that was stopped before the model said a word isn't.
  const isTold = (turn: readonly AssistantMessage[]) =>
    callsOf(turn).length > 0 || turn.some((reply) => getChatTextContent(reply).trim());
  const before = turns.findLast((turn) => !isRunning(turn) && isTold(turn)) ?? [];
  // Only the newest outline of a page is kept in full, since an older one would mislead the model.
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
