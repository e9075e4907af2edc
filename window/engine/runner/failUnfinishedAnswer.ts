import { ANSWER_EMPTY, ANSWER_MISSING, type ResponseContentItem } from "../../../contract";
import { chatStore, isUserMessage } from "../../chat";
import { isExplorationToolName } from "../../context";
import type { TurnCall } from "./turnCall";

/** Fails a turn whose requests succeeded but left the user without an answer. */
export async function failUnfinishedAnswer(call: TurnCall): Promise<void> {
  await call.processor.flushPartial();
  // With "tool_calls", a tool or the user has ended the turn, so no answer is missing.
  if (call.result?.finish_reason === "tool_calls" || !answersUser(call)) return;
  const { segments } = call;
  if (!segments.some((segment) => !isBlank(segment))) call.fail(new Error(ANSWER_EMPTY));
  else if (!hasAnswer(segments)) call.fail(new Error(ANSWER_MISSING));
}

const isBlank = (segment: ResponseContentItem): boolean =>
  segment.type === "raw_text" && !segment.content.trim();

/** Whether the reply ends with an answer. Text before a final lookup, such as a search, doesn't count. */
function hasAnswer(segments: readonly ResponseContentItem[]): boolean {
  const shown = segments.filter((segment) => !isBlank(segment) && segment.type !== "reasoning_block");
  const names = toolNamesIn(shown.at(-1));
  if (!names) return shown.length > 0;
  return shown.some((segment) => !toolNamesIn(segment)) && !names.every(isExplorationToolName);
}

function toolNamesIn(segment: ResponseContentItem | undefined): unknown[] | undefined {
  if (segment?.type === "tool_event") return [segment.content.toolName];
  return segment?.type === "tool_group" ? segment.content.tools.map(({ data }) => data?.toolName) : undefined;
}

/** Whether the turn answers a user's message. A hidden one, such as a task notification, may need no answer. */
function answersUser({ chatId, replyId }: TurnCall): boolean {
  const { getMessage } = chatStore.getState();
  const question = getMessage(chatId, getMessage(chatId, replyId)?.parent_id ?? "");
  return Boolean(question && isUserMessage(question) && !question.messageData.isHidden);
}
