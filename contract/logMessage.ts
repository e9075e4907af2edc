const MISSING_VALUE = "[missing]";

/** Puts the arguments into the template's "{}" places, from left to right. */
export function formatMessage(template: string, args: unknown[]): string {
  if (args.length === 0) return template;
  const left = [...args];
  return template.replace(/\{\}/g, () => (left.length ? textOf(left.shift()) : MISSING_VALUE));
}

function textOf(value: unknown): string {
  if (typeof value !== "object") return String(value);
  try {
    return JSON.stringify(value);
  } catch {
    return "[Object]";
  }
}
