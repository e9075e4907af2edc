import { isOutlineTool, type ToolEventContent } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import type { HistoryOptions } from "../types";
import { callsOfReply, readCall } from "./toolEvents";

/** How many long results of the turn before the running one are sent in full. */
const KEPT_LAST = 4;

/**
 * Whether the next reply still belongs to the turn. This is the case after a message that the user sent into the running
 * turn. It's also the case if the turn was stopped or broke off, since the model then continues with what it had read.
 */
const isOpen = (turn: readonly AssistantMessage[]): boolean => {
  const { isContinuation, stopReason = "response_finish" } = turn.at(-1)?.messageData ?? {};
  return isContinuation === true || stopReason !== "response_finish";
};

function turnsOf(replies: readonly AssistantMessage[]): AssistantMessage[][] {
  const turns: AssistantMessage[][] = [];
  for (const reply of replies) {
    const last = turns.at(-1);
    if (last && isOpen(last)) last.push(reply);
    else turns.push([reply]);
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
): FullParts {
  const turns = turnsOf(replies);
  const isRunning = (turn: AssistantMessage[]) => isOpen(turn) || turn.some(({ id }) => id === activeId);
  const running = turns.filter(isRunning).flat();
  const callsOf = (turn: readonly AssistantMessage[]) =>
    turn.flatMap(({ messageData }) => callsOfReply(messageData));
  const before = turns.findLast((turn) => !isRunning(turn)) ?? [];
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
