import { isRecord, parseJson } from "../../../contract";

/** Returns nothing for a text that isn't a JSON object, and never throws. */
export function parseJsonObject(text: unknown): Record<string, unknown> | undefined {
  if (typeof text !== "string" || !/^\s*\{/.test(text)) return undefined;
  const value = parseJson(text);
  return isRecord(value) ? value : undefined;
}
