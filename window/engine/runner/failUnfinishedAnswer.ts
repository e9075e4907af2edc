import { ANSWER_CUT, ANSWER_EMPTY } from "../../../contract";
import { chatStore, isUserMessage } from "../../chat";
import type { TurnCall } from "./turnCall";

/** Requests that ended in order can still leave the user without an answer, or with half of one. */
export async function failUnfinishedAnswer(call: TurnCall): Promise<void> {
  if (call.result?.finish_reason === "length") return call.fail(new Error(ANSWER_CUT));
  await call.processor.flushPartial();
  const isEmpty = call.segments.every((segment) => segment.type === "raw_text" && !segment.content.trim());
  if (isEmpty && answersUser(call)) call.fail(new Error(ANSWER_EMPTY));
}

/** A chat that was only told some news may have nothing to say to it. */
function answersUser({ chatId, replyId }: TurnCall): boolean {
  const { getMessage } = chatStore.getState();
  const question = getMessage(chatId, getMessage(chatId, replyId)?.parent_id ?? "");
  return Boolean(question && isUserMessage(question) && !question.messageData.isHidden);
}
