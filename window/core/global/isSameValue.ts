/** Compares by content. A field that is absent equals one that is undefined, as both are stored alike. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  if (Array.isArray(a) && a.length !== (b as unknown[]).length) return false;
  const [first, second] = [a as Record<string, unknown>, b as Record<string, unknown>];
  // No lists of the names are made, since some providers have thousands of models.
  for (const name in first) if (!isSameValue(first[name], second[name])) return false;
  for (const name in second) if (second[name] !== undefined && first[name] === undefined) return false;
  return true;
}
