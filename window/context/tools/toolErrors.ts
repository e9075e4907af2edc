/*
 * Finds the error in a tool's payload, whatever form it has, and gives it as text.
 * toolErrorMessage looks through the possible fields, and isToolResultError also accepts the plain
 * error flags.
 */
import { CANCELLED_FOR_MESSAGE, isRecord, TOOL_CANCELLED_BY_USER } from "../../../contract";
import { jsonText } from "./jsonText";

function errorTextOf(value: unknown): string | undefined {
  // False and blank strings mean that there was no error. They give undefined, so that
  // toolErrorMessage goes on to the next field.
  if (value === undefined || value === null || value === false) return undefined;
  if (typeof value === "string") return value.trim() ? value : undefined;
  if (value === true) return "tool_error";
  if (isRecord(value) && typeof value.message === "string" && value.message) return value.message;
  return jsonText(value);
}

export function toolErrorMessage(payload: unknown): string | undefined {
  if (!isRecord(payload)) return undefined;
  // The first field with a real error wins: validation, then the error itself, then one nested in
  // the result.
  return (
    errorTextOf(payload.validationError) ??
    errorTextOf(payload.error) ??
    (isRecord(payload.result) ? errorTextOf(payload.result.error) : undefined)
  );
}

export const isToolResultError = (payload: unknown): boolean =>
  isRecord(payload) &&
  (payload.isError === true || payload.is_error === true || toolErrorMessage(payload) !== undefined);

/** The result of a failed call, as the model reads it. */
export const toolErrorResultJson = (error: string, printed?: string): string =>
  JSON.stringify({
    error: error || "tool_error",
    message: error === TOOL_CANCELLED_BY_USER ? CANCELLED_FOR_MESSAGE : undefined,
    printed,
  });
