/** The read tool starts each line with blanks, the line's number and a tab. */
const LINE_NUMBER = /^\s*(\d+)\t/;
const CHECKED_LINES = 10;

/** The number of lines in a text. A line break at the end doesn't add a line. */
export const countOutputLines = (text: string | null | undefined): number =>
  text ? text.replace(/\n$/, "").split("\n").length : 0;

/** A path's extension with its dot, in its original case; empty if there is none. */
export function dottedExtensionOf(path: string): string {
  const name = path.split("/").at(-1) ?? "";
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot);
}

/** Removes the line numbers that the read tool has added. */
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
