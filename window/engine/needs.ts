import type { ComponentType } from "react";
import type { QuestionAnswer, QuestionItem } from "../../contract";
import { createNeeds } from "../core";

interface QuestionDialogProps {
  questions: QuestionItem[];
  /** the key under which unfinished answers are stored */
  draftKey: string;
  /** when the question is answered automatically, in epoch milliseconds */
  autoAnswerDeadline?: number;
  autoAnswerRequestId: string;
  onSubmit(answers: QuestionAnswer[]): void;
}

export interface EngineNeeds {
  /** The form in which the user answers an agent's questions. */
  QuestionDialog: ComponentType<QuestionDialogProps>;
  /** how many views currently show the question */
  useQuestionHostCount(key: string): number;
  clearQuestionDraft(key: string): void;
}

export const { needs, connect: connectEngine } = createNeeds<EngineNeeds>("engine");
