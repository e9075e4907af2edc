import { isRecord } from "../../../contract";
import type { ApiKeyValidationState } from "../../catalogue";

/** What the answer to a check, or its failure, says of a key. A provider without a list of models gives no verdict. */
export function toKeyValidationState(
  answer: unknown,
  texts: { unsupported: string; failed: string },
): ApiKeyValidationState {
  const { ok, unsupported, error, message }: Record<string, unknown> = isRecord(answer) ? answer : {};
  if (ok === true) return { status: "valid" };
  const words = [error, message].find((text): text is string => typeof text === "string");
  return unsupported === true
    ? { status: "idle", severity: "info", message: texts.unsupported, detail: words }
    : { status: "invalid", message: words || texts.failed };
}
