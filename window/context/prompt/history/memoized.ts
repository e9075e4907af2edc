/** How many forms of an object are kept: a message changes its form only while a few newer ones follow. */
const KEPT_FORMS = 4;

/**
 * Remembers what was made of an object under each of the last few keys. The objects must never be changed
 * in place: a changed one is another.
 */
export function createMemo<Of extends object, Made>() {
  const made = new WeakMap<Of, Map<string, Made>>();
  return (of: Of, key: string, make: () => Made): Made => {
    const forms = made.get(of) ?? new Map<string, Made>();
    made.set(of, forms);
    const known = forms.get(key) ?? make();
    forms.delete(key);
    forms.set(key, known);
    if (forms.size > KEPT_FORMS) forms.delete(forms.keys().next().value as string);
    return known;
  };
}
