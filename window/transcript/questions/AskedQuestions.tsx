import type { PermissionInfo, QuestionAnswer, QuestionItem } from "../../../contract";
import { useTranslation } from "../../i18n";
import { QuestionDialog } from "../views";
import { useQuestionDraftStore } from "./questionDraftStore";

interface AskedQuestionsProps {
  /** of the call, or of the request; unfinished answers are kept under it */
  id: string;
  requestId: string;
  info: Extract<PermissionInfo, { type: "question" }>;
  onAnswer(answers: QuestionAnswer[]): void;
}

/** What a chat's agent, or one that it started, asks the user. */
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
