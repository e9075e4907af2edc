import {
  autoAnswerSelectionNote,
  autoAnswerTimeoutNote,
  PermissionMode,
  type PermissionRequest,
  type QuestionAnswer,
} from "../../../contract";
import type { UnsentMessages } from "../../chats/unsentMessages";
import type { Settings } from "../../settings/openSettings";
import type { Windows } from "../../windows/windows";
import type { ChatModes } from "./chatModes";

/**
 * The model can ask the user a question. If the user doesn't answer in time, this gives an automatic answer. A request
 * for consent never gets one.
 */
export interface QuestionClocks {
  /**
   * Sets a deadline for the user's answer, if the chat's mode and the settings allow automatic answers. An earlier
   * deadline that hasn't passed yet is kept.
   */
  start(
    request: PermissionRequest,
    mode: () => PermissionMode,
    answer: (answers: QuestionAnswer[]) => void,
  ): void;
  /** Stops the timer, for example when the user has answered. */
  stop(requestId: string): void;
  /** The user doesn't want an automatic answer: the question then waits until they answer it. */
  cancel(requestId: string): void;
}

interface Clock {
  /** the chat that shows the question */
  shownIn: string;
  timer: NodeJS.Timeout;
  mayAnswer(): boolean;
  cancel(): void;
}

export function createQuestionClocks(
  windows: Windows,
  settings: Settings,
  modes: ChatModes,
  unsent: UnsentMessages,
  onCancel: () => void,
): QuestionClocks {
  const clocks = new Map<string, Clock>();
  const lookAgain = () => {
    for (const clock of clocks.values()) if (!clock.mayAnswer()) clock.cancel();
  };
  settings.onChange(lookAgain);
  modes.onChange(lookAgain);
  // The user may be answering the question in the chat's message field.
  unsent.onWritten((chatId) => {
    for (const clock of clocks.values()) if (clock.shownIn === chatId) clock.cancel();
  });

  const stop = (requestId: string) => {
    clearTimeout(clocks.get(requestId)?.timer);
    clocks.delete(requestId);
  };
  return {
    start({ requestId, chatId, parentSessionId: shownIn = chatId, permissionInfo: info }, mode, answer) {
      const mayAnswer = () =>
        mode() === PermissionMode.EverythingYes && settings.preferences().autoAnswerQuestionsInTakeTheWheel;
      if (info.type !== "question" || info.isAutoAnswerCancelled || clocks.has(requestId)) return;
      const cancel = () => {
        stop(requestId);
        info.isAutoAnswerCancelled = true;
        windows.broadcast("llm:question-auto-answer-cancelled", { requestId });
        onCancel();
      };
      if (!mayAnswer()) {
        if (info.autoAnswerDeadline) cancel();
        return;
      }
      const seconds = settings.preferences().autoAnswerQuestionsTimeoutSeconds;
      const now = Date.now();
      const { autoAnswerDeadline: earlier = 0 } = info;
      const deadline = earlier > now ? earlier : now + seconds * 1000;
      info.autoAnswerDeadline = deadline;
      const timer = setTimeout(() => {
        if (!mayAnswer()) return cancel();
        stop(requestId);
        const questions = info.questions?.length ? info.questions : [{ question: info.question ?? "" }];
        answer(
          questions.map(({ question, options }) => ({
            question,
            answer: options?.length
              ? autoAnswerSelectionNote(options[0].label, seconds)
              : autoAnswerTimeoutNote(seconds),
          })),
        );
      }, deadline - now).unref();
      clocks.set(requestId, { shownIn, timer, mayAnswer, cancel });
      // They may have begun to write before the question came.
      unsent.hasDraft(shownIn).then(
        (isWriting) => isWriting && clocks.get(requestId)?.cancel(),
        () => {},
      );
    },
    stop,
    cancel: (requestId) => clocks.get(requestId)?.cancel(),
  };
}
