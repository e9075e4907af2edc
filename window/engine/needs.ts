import type { ComponentType } from "react";
import type { QuestionAnswer, QuestionItem } from "../../contract";
import { createNeeds } from "../core";

interface QuestionDialogProps {
  questions: QuestionItem[];
  /** under which the unfinished answers are kept */
  draftKey: string;
  /** epoch milliseconds */
  autoAnswerDeadline?: number;
  autoAnswerRequestId: string;
  onSubmit(answers: QuestionAnswer[]): void;
}

export interface EngineNeeds {
  /** From the transcript: the form that answers an agent's questions. */
  QuestionDialog: ComponentType<QuestionDialogProps>;
  /** how many views show the question now */
  useQuestionHostCount(key: string): number;
  clearQuestionDraft(key: string): void;
}

export const { needs, connect: connectEngine } = createNeeds<EngineNeeds>("engine");
