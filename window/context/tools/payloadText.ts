/*
 * Turns results of any shape into text. toolResultPayloadToString takes a bare result,
 * toolResultPayloadToText first unwraps the stored object around it, and stringifyStrippedPayload
 * handles results whose media are already replaced.
 */
import { isRecord } from "../../../contract";
import { jsonText } from "./jsonText";
import { toolErrorMessage, toolErrorResultJson } from "./toolErrors";

/** Converts stored tool results to text. */

const itemText = (item: unknown): string =>
  isRecord(item) && typeof item.text === "string" ? item.text : jsonText(item);

export function toolResultPayloadToString(payload: unknown): string {
  if (payload === undefined || payload === null) return "";
  if (typeof payload === "string") return payload;
  return Array.isArray(payload) ? payload.map(itemText).join("\n") : jsonText(payload);
}

/**
 * The order is the order of preference.
 */
const RESULT_FIELDS = ["raw", "result", "summary", "output"] as const;

/** The result's text without the object around it, for estimating its size. */
export function toolResultPayloadToText(payload: unknown): string {
  if (!isRecord(payload)) return toolResultPayloadToString(payload);
  const error = toolErrorMessage(payload);
  if (error !== undefined) return toolErrorResultJson(error);
  // An object with none of these fields is itself the result, so it's converted whole.
  if (![...RESULT_FIELDS, "args"].some((field) => field in payload)) return jsonText(payload);
  // Only undefined and null are passed over. An empty raw is therefore a result and gives "", even
  // if summary has text.
  const result = RESULT_FIELDS.map((field) => payload[field]).find(
    (value) => value !== undefined && value !== null,
  );
  if (typeof result === "string") return result;
  return result === undefined ? "" : jsonText(result);
}

/** Converts a result to text after its media have been replaced by texts. */
export function stringifyStrippedPayload(payload: unknown): string {
  // Text comes before content, which is where an image's replacement stands. Other objects become
  // JSON.
  if (Array.isArray(payload)) return payload.map(stringifyStrippedPayload).join("\n");
  if (isRecord(payload))
    for (const text of [payload.text, payload.content]) if (typeof text === "string") return text;
  return toolResultPayloadToString(payload);
}
