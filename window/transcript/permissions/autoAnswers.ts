/*
 * Answers a question with its first options once its time has run out, as long as the chat's mode
 * and the global setting allow it. Starting a clock returns a copy of the request that carries the
 * deadline, while a timer kept under the request's key later hands the answers to the given
 * callback. Cancelling removes that timer by the same key.
 */
import {
  autoAnswerSelectionNote,
  autoAnswerTimeoutNote,
  normalizeAutoAnswerTimeout,
  PermissionMode,
  type PermissionRequest,
  type PermissionResponse,
} from "../../../contract";
import { chatStore } from "../../chat";
import { LogCategory, logger, useGlobalStore } from "../../core";
import { permissionRequestKey, permissionsOf } from "./permissionStore";

/** Questions whose turn is gone; the host's clock answers the others. */
const timers = new Map<string, ReturnType<typeof setTimeout>>();

const answersItself = (chatId: string): boolean =>
  useGlobalStore.getState().autoAnswerQuestionsInTakeTheWheel &&
  chatStore.getState().getChatStateBySession(chatId)?.permissionMode === PermissionMode.EverythingYes;

export function cancelAutoAnswer(key: string): void {
  clearTimeout(timers.get(key));
  timers.delete(key);
}

export type QuestionAnswers = Pick<PermissionResponse, "userAnswer" | "userAnswers">;

/** Gives the question a deadline, after which its first options are the answer. */
export function startAutoAnswer(
  request: PermissionRequest,
  answer: (key: string, answers: QuestionAnswers) => void,
): PermissionRequest {
  const { chatId, permissionInfo, requestId } = request;
  const key = permissionRequestKey(request);
  // A key whose clock already runs gets its request back without a deadline, and the first timer
  // goes on.
  if (permissionInfo.type !== "question" || !answersItself(chatId) || timers.has(key)) return request;
  const seconds = normalizeAutoAnswerTimeout(useGlobalStore.getState().autoAnswerQuestionsTimeoutSeconds);
  const { questions = [] } = permissionInfo;
  const timer = setTimeout(() => {
    timers.delete(key);
    // The mode or the setting may have changed during the wait, and the question may have been
    // answered or dropped, so both are checked again.
    if (!answersItself(chatId) || !permissionsOf(chatId).restored.has(key)) return;
    logger.info(
      LogCategory.CHAT,
      "[usePermissionRequests] Auto-answering restored question {} after {}s",
      requestId,
      seconds,
    );
    const userAnswers = questions.map(({ question = "", options = [] }) => ({
      question,
      answer: options[0]
        ? autoAnswerSelectionNote(options[0].label, seconds)
        : autoAnswerTimeoutNote(seconds),
    }));
    // A request without any questions still gets an answer, as a single text.
    answer(key, userAnswers.length > 0 ? { userAnswers } : { userAnswer: autoAnswerTimeoutNote(seconds) });
  }, seconds * 1000);
  timers.set(key, timer);
  const autoAnswerDeadline = Date.now() + seconds * 1000;
  return { ...request, permissionInfo: { ...permissionInfo, autoAnswerDeadline } };
}
