/*
 * Interprets a draft against its questions: which are answered, what the answer text is, and where
 * to go next. All functions are pure and match questions to answers by index, so the list must
 * keep the order in which the draft was filled.
 */
import type { QuestionAnswer, QuestionItem } from "../../../contract";
import { OTHER, type QuestionDraft } from "./questionDraftStore";

/** What the model reads as the answer to a question that the user answers in a message. */
export const IN_MESSAGE = "See the user's message that follows.";

const hasOptions = ({ options }: QuestionItem): boolean => Boolean(options?.length);

/**
 * Turns every stored form into a list. The empty string of a fresh single choice and a missing
 * entry both give [].
 */
export const chosenLabels = ({ selections }: QuestionDraft, index: number): string[] => {
  const chosen = selections[index] ?? [];
  return Array.isArray(chosen) ? chosen : chosen ? [chosen] : [];
};

export function isAnswered(question: QuestionItem, draft: QuestionDraft, index: number): boolean {
  if (!hasOptions(question)) return Boolean(draft.freeTexts[index]?.trim());
  const chosen = chosenLabels(draft, index);
  // Once `OTHER` is chosen, its text is required even beside other labels: ["A", `OTHER`] with
  // blank text isn't answered.
  return chosen.length > 0 && (!chosen.includes(OTHER) || Boolean(draft.otherTexts[index]?.trim()));
}

/**
 * Gives one entry per question, with an empty answer for those still open.
 */
export const toAnswers = (questions: readonly QuestionItem[], draft: QuestionDraft): QuestionAnswer[] =>
  questions.map((item, index) => ({ question: item.question, answer: answerTo(item, draft, index) }));

function answerTo(question: QuestionItem, draft: QuestionDraft, index: number): string {
  if (!hasOptions(question)) return draft.freeTexts[index]?.trim() ?? "";
  const chosen = chosenLabels(draft, index);
  const other = chosen.includes(OTHER) ? draft.otherTexts[index]?.trim() : "";
  return [...chosen.filter((label) => label !== OTHER), ...(other ? [other] : [])].join(", ");
}

/** The next unanswered question after `from`, else simply the next. At the end "submit", if all are answered. */
export function nextStep(
  questions: readonly QuestionItem[],
  draft: QuestionDraft,
  from: number,
): number | "submit" | undefined {
  const isOpen = (index: number) => !isAnswered(questions[index], draft, index);
  const open = questions.findIndex((_, index) => index > from && isOpen(index));
  if (open >= 0) return open;
  if (from < questions.length - 1) return from + 1;
  // Reached only from the last question. An earlier open one prevents submitting.
  return questions.some((_, index) => isOpen(index)) ? undefined : "submit";
}
