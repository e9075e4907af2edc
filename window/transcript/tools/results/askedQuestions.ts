import { isRecord } from "../../../../contract";
import { i18n } from "../../../i18n";
import { IN_MESSAGE } from "../../questions/questionAnswers";
import { parseJsonObject } from "../parseJsonObject";

const inMessage = () => i18n.t("chat:question.answeredInMessage");

function answersIn(output: string): Record<string, unknown>[] | undefined {
  const answers = parseJsonObject(output)?.answers;
  if (!Array.isArray(answers) || !answers.every(isRecord)) return undefined;
  return answers.map((item) => (item.answer === IN_MESSAGE ? { ...item, answer: inMessage() } : item));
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
  const answers = answersIn(output)?.map(({ answer }) => answer) ?? [];
  // One message can answer several questions.
  const text = answers
    .filter((answer, index) => answer !== inMessage() || answers.indexOf(answer) === index)
    .join(", ");
  return text && text.length <= LONGEST_SHOWN ? text : undefined;
}
