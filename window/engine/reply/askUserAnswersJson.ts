import type { QuestionAnswer } from "../../../contract";

/** The user's answers in the form in which the model reads them. */
export const askUserAnswersJson = (answer: string, answers: readonly QuestionAnswer[] | undefined): string =>
  JSON.stringify({ answers: answers?.length ? answers : [{ question: "User question", answer }] });
