/** Reads number their lines: blanks, the number and a tab. */
const LINE_NUMBER = /^\s*(\d+)\t/;
const CHECKED_LINES = 10;

/** How many lines a text shows; a line break at the end begins another one. */
export const countOutputLines = (text: string | null | undefined): number =>
  text ? text.replace(/\n$/, "").split("\n").length : 0;

/** A path's extension with its dot, as it is written; empty without one. */
export function dottedExtensionOf(path: string): string {
  const name = path.split("/").at(-1) ?? "";
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot);
}

/** The text of a file without the numbers that a read put before its lines. */
export function stripLineNumberPrefixes(text: string): { content: string; startLineNumber: number } {
  const lines = text.split("\n");
  if (lines.at(-1) === "") lines.pop();
  const isNumbered =
    lines.length > 0 && lines.slice(0, CHECKED_LINES).every((line) => LINE_NUMBER.test(line));
  if (!isNumbered) return { content: text, startLineNumber: 1 };
  return {
    content: lines.map((line) => line.replace(LINE_NUMBER, "")).join("\n"),
    startLineNumber: Number(LINE_NUMBER.exec(lines[0])?.[1]),
  };
}
