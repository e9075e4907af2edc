import { isRecord, parseJson } from "../../../contract";

/** Nothing for a text that isn't a JSON object; it never fails. */
export function parseJsonObject(text: unknown): Record<string, unknown> | undefined {
  if (typeof text !== "string" || !/^\s*\{/.test(text)) return undefined;
  const value = parseJson(text);
  return isRecord(value) ? value : undefined;
}
