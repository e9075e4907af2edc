/** Splits a text into lines. A line break at its end doesn't add an empty line. */
export function splitLines(text: string): string[] {
  const lines = text.split("\n");
  if (lines.length > 1 && !lines.at(-1)) lines.pop();
  return lines;
}
