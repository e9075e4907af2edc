import { isRecord, type OrError } from "../../../contract";

/** Throws if the host returned an error. `label` is the message if the error has none. */
export function unwrapRoutinesResult<Answer>(answer: OrError<Answer>, label: string): Answer {
  if (isRecord(answer) && "error" in answer) throw new Error(String(answer.error || label));
  return answer as Answer;
}

/** For data that is only displayed: returns `empty` instead of throwing. */
export const readOr = <Answer, Empty>(
  asked: Promise<OrError<Answer>>,
  empty: Empty,
): Promise<Answer | Empty> => asked.then((answer) => unwrapRoutinesResult(answer, "")).catch(() => empty);
