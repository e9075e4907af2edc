/** Compares by content. A missing field equals an undefined one, since both are stored the same way. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  if (Array.isArray(a) && a.length !== (b as unknown[]).length) return false;
  const [first, second] = [a as Record<string, unknown>, b as Record<string, unknown>];
  // `for…in` needs no list of the names. That matters, since some providers have thousands of models.
  for (const name in first) if (!isSameValue(first[name], second[name])) return false;
  for (const name in second) if (second[name] !== undefined && first[name] === undefined) return false;
  return true;
}
