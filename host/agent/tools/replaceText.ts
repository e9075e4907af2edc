import { ToolError } from "./tool";

export function replaceText(text: string, old: string, next: string, everywhere: boolean): string {
  if (old === next) throw new ToolError("The old and the new text are the same; nothing would change.");
  if (old === "") throw new ToolError("Give the text to replace. To write a new file, use Write.");
  const passages = findPassages(old);
  const places = countPassages(text, old);
  if (places === 0) throw new ToolError(describeMiss(text, old));
  if (places > 1 && !everywhere)
    throw new ToolError(
      `The old text stands in the file ${places} times. Add lines around it until it's unique, or set replace_all.`,
    );
  return text.replace(passages, (passage) => withLineEndsOf(passage.includes("\n") ? passage : text, next));
}

/**
 * Whether the replacement adds or removes lines, but the passage begins or ends in the middle of one. If somebody else has
 * written the rest of that line, it would end up in another one.
 */
export function tearsLine(text: string, old: string, next: string): boolean {
  const countLines = (part: string) => part.split("\n").length;
  if (countLines(old) === countLines(next)) return false;
  const [before, after = ""] = text.split(findPassages(old), 2);
  return /\S/.test(before.split("\n").at(-1) ?? "") || /\S/.test(after.split("\n")[0]);
}

/** Finds a passage with any line ends: models write \n, while files can have \r\n or both. */
function findPassages(old: string): RegExp {
  const lines = old.split(/\r?\n/).map((line) => line.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
  return new RegExp(lines.join("\\r?\\n"), "g");
}

export const countPassages = (text: string, old: string): number =>
  old ? (text.match(findPassages(old))?.length ?? 0) : 0;

const withLineEndsOf = (sample: string, text: string): string =>
  sample.includes("\r\n") ? text.replace(/\r?\n/g, "\r\n") : text;

const withoutIndent = (line: string): string => line.trim().replace(/\s+/g, " ");

function describeMiss(text: string, old: string): string {
  const lines = text.split("\n").map(withoutIndent);
  const wanted = old.trim().split("\n").map(withoutIndent);
  const at = lines.findIndex((_, start) => wanted.every((line, index) => lines[start + index] === line));
  if (at < 0) return "The old text isn't in the file. Read the file again and copy the passage exactly.";
  return `The old text isn't in the file as given: lines ${at + 1} to ${at + wanted.length} differ from it in blanks or indents. Copy them exactly.`;
}
