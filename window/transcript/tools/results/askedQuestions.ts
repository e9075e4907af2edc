import { isRecord } from "../../../../contract";
import { parseJsonObject } from "../parseJsonObject";

/** The texts of the questions in a call's arguments, or nothing if there are none. */
export function readQuestions(given: Record<string, unknown> | undefined): string | undefined {
  if (!Array.isArray(given?.questions)) return undefined;
  const texts = given.questions.filter(isRecord).map(({ question }) => question);
  return texts.filter((text) => typeof text === "string").join(" ") || undefined;
}

function answersIn(output: string): Record<string, unknown>[] | undefined {
  const answers = parseJsonObject(output)?.answers;
  return Array.isArray(answers) && answers.every(isRecord) ? answers : undefined;
}

/** The user's answers in readable form. Any other output stays unchanged. */
export const readAnswers = (output: string): string =>
  answersIn(output)
    ?.map(({ question, answer }) => `${question}\n${answer}`)
    .join("\n\n") ?? output;

/** Longer answers don't fit into the row of their question. */
const LONGEST_SHOWN = 40;

/** The answers without their questions, if they are short. */
export function readShortAnswers(output: string): string | undefined {
  const text = answersIn(output)
    ?.map(({ answer }) => answer)
    .join(", ");
  return text && text.length <= LONGEST_SHOWN ? text : undefined;
}
