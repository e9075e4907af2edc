/** What a stored or received value may turn out to be: an object with named fields, not a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const isPositive = (value: number | undefined): value is number =>
  Number.isFinite(value) && Number(value) > 0;

/** Nothing for a text that is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
