import { columnAfter, readLines } from "./readLines";

/**
 * Removes indents that would turn a line into code, since models indent their text freely. List items and
 * fenced blocks keep their place.
 */
export function normalizeReasoningIndent(text: string): string {
  if (!/^(?: {4}| {0,3}\t)/m.test(text)) return text;
  return Array.from(readLines(text), ({ text: line, excess }) => {
    if (excess === 0) return line;
    const { column, at } = columnAfter(line);
    return " ".repeat(Math.max(0, column - excess)) + line.slice(at);
  }).join("\n");
}
