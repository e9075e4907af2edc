import { isRecord } from "../../../../contract";
import { parseJsonObject } from "../parseJsonObject";

/** What the agent asked the user, when the arguments of a call are questions. */
export function readQuestions(given: Record<string, unknown> | undefined): string | undefined {
  if (!Array.isArray(given?.questions)) return undefined;
  const texts = given.questions.filter(isRecord).map(({ question }) => question);
  return texts.filter((text) => typeof text === "string").join(" ") || undefined;
}

/** The user's answers as people read them; anything else stays as it is. */
export function readAnswers(output: string): string {
  const answers = parseJsonObject(output)?.answers;
  if (!Array.isArray(answers) || !answers.every(isRecord)) return output;
  return answers.map(({ question, answer }) => `${question}\n${answer}`).join("\n\n");
}
