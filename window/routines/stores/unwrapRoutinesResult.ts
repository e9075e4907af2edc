import { isRecord, type OrError } from "../../../contract";

/** Throws the host's refusal; `label` stands in for one without words. */
export function unwrapRoutinesResult<Answer>(answer: OrError<Answer>, label: string): Answer {
  if (isRecord(answer) && "error" in answer) throw new Error(String(answer.error || label));
  return answer as Answer;
}

/** For what is only shown: a refusal or a failure reads as `empty`. */
export const readOr = <Answer, Empty>(
  asked: Promise<OrError<Answer>>,
  empty: Empty,
): Promise<Answer | Empty> => asked.then((answer) => unwrapRoutinesResult(answer, "")).catch(() => empty);
