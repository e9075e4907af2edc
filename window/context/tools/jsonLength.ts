import { jsonText } from "./jsonText";

/** Arguments and results are never changed in place, so each is written out once. */
const lengths = new WeakMap<object, number>();

/** How long the value is as JSON. */
export function jsonLength(value: unknown): number {
  if (typeof value !== "object" || value === null) return jsonText(value).length;
  const known = lengths.get(value);
  if (known !== undefined) return known;
  const { length } = jsonText(value);
  lengths.set(value, length);
  return length;
}
