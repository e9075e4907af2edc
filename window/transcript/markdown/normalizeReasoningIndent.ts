import { columnAfter, readLines } from "./readLines";

/**
 * Models indent their text at will, and markdown would show such lines as code. They move to the left as far
 * as needed; what belongs to a list or stands in a fenced block keeps its place.
 */
export function normalizeReasoningIndent(text: string): string {
  if (!/^(?: {4}| {0,3}\t)/m.test(text)) return text;
  return Array.from(readLines(text), ({ text: line, excess }) => {
    if (excess === 0) return line;
    const { column, at } = columnAfter(line);
    return " ".repeat(Math.max(0, column - excess)) + line.slice(at);
  }).join("\n");
}
