import type { PermissionInfo, QuestionAnswer, QuestionItem } from "../../../contract";
import { useTranslation } from "../../i18n";
import { QuestionDialog } from "../views";
import { useQuestionDraftStore } from "./questionDraftStore";

interface AskedQuestionsProps {
  /** the id of the call or the request; unfinished answers are stored under it */
  id: string;
  requestId: string;
  info: Extract<PermissionInfo, { type: "question" }>;
  onAnswer(answers: QuestionAnswer[]): void;
}

/** Questions that the agent of a chat, or an agent started by it, asks the user. */
export function AskedQuestions({ id, requestId, info, onAnswer }: AskedQuestionsProps) {
  const { t } = useTranslation();
  const { questions = [], question, autoAnswerDeadline, isAutoAnswerCancelled } = info;
  const items: QuestionItem[] =
    questions.length === 0 && question
      ? [{ question, header: t("chat:toolCall.questionHeader"), multiSelect: false }]
      : questions;
  return (
    <QuestionDialog
      draftKey={id}
      autoAnswerDeadline={autoAnswerDeadline}
      isAutoAnswerCancelled={isAutoAnswerCancelled}
      autoAnswerRequestId={requestId}
      questions={items}
      onSubmit={(answers) => {
        useQuestionDraftStore.getState().clearDraft(id);
        onAnswer(answers);
      }}
    />
  );
}
