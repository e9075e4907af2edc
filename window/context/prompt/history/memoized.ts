/**
 * How many results are stored for each object. Only a chat's last messages are written differently from one
 * request to the next, so a few are enough.
 */
const KEPT_FORMS = 4;

/**
 * Stores results for an object and a key, and keeps those of the last few keys. The objects must never be changed in
 * place, since the stored results would then be wrong.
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
