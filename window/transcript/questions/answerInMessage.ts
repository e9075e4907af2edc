import type { QuestionAnswer, ToolEventContent, ToolPayload } from "../../../contract";
import { askUserAnswersJson } from "../../engine";
import { answerPermission } from "../permissions/answerPermission";
import { permissionsOf } from "../permissions/permissionStore";
import { IN_MESSAGE, toAnswers } from "./questionAnswers";
import { createQuestionDraft, useQuestionDraftStore } from "./questionDraftStore";

function readAnswers(callId: string, info: ToolPayload["permissionInfo"]): QuestionAnswer[] | undefined {
  if (info?.type !== "question") return undefined;
  const { questions = [] } = info;
  const draft = useQuestionDraftStore.getState().getDraft(callId) ?? createQuestionDraft(questions);
  return toAnswers(questions, draft).map(({ question, answer }) => ({
    question,
    answer: answer || IN_MESSAGE,
  }));
}

/** Answers the chat's open question with what the user has chosen in its form. Their message says the rest. */
export async function answerInMessage(chatId: string, endsTurn: boolean): Promise<void> {
  for (const [key, { permissionInfo }] of permissionsOf(chatId).requests) {
    const userAnswers = readAnswers(key, permissionInfo);
    if (userAnswers) await answerPermission(chatId, key, { approved: true, userAnswers, endsTurn });
  }
}

/** The same for a question whose turn is over: the result of its call. Returns undefined for other calls. */
export function resultBeforeMessage({ toolCallId, payload }: ToolEventContent): ToolPayload | undefined {
  const answers = readAnswers(toolCallId, payload.permissionInfo);
  return answers && { raw: askUserAnswersJson("", answers) };
}
