import { jsonText } from "./jsonText";

/** The length of each object. Arguments and results never change in place, so each is converted only once. */
const lengths = new WeakMap<object, number>();

export function jsonLength(value: unknown): number {
  if (typeof value !== "object" || value === null) return jsonText(value).length;
  const known = lengths.get(value);
  if (known !== undefined) return known;
  const { length } = jsonText(value);
  lengths.set(value, length);
  return length;
}
