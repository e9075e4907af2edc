import { columnAfter, type MarkdownLine, readLines } from "./readLines";

const CODE_IN_ROW = /`(?=\S)[^`]*[^`\s]`/g;

/** Moves a line to the column where it's read as a part of its list and not as code, and mends its signs. */
function tidyLine({ text, isCode, column }: MarkdownLine): string {
  const { column: written, at } = columnAfter(text);
  const line = column < written ? " ".repeat(column) + text.slice(at) : " ".repeat(column - written) + text;
  if (isCode) return line;
  // Below a text, "---" would make a heading of it.
  if (/^---\s*$/.test(line)) return `\n${line}`;
  // In a table, a "|" in code would end the cell.
  if (/^[\s>]*\|/.test(line)) return line.replace(CODE_IN_ROW, (code) => code.replace(/(?<!\\)\|/g, "\\|"));
  // "##Title" lacks a blank.
  return line.replace(/^#{2,6}(?=[^\s#])/, "$& ");
}

/** Any text up to a blank line. */
const INNER = String.raw`(?:.|\n(?!\s*\n))+?`;
/** A block, which only marks at the start of a line end, and code in a line. */
const CODE = [String.raw`(\`{3,}(?!.*\`)|~{3,})[^]*?(?:\n[\s>]*\1|$)`, String.raw`(\`+)${INNER}\2`];
/** What stays as it's written: formulas, paths of Windows, and names such as "__init__". */
const VERBATIM = [
  String.raw`\\\(${INNER}\\\)`,
  // Without any sign of a formula, as in "\[Your name\]", the brackets are merely escaped.
  String.raw`\\\[(?![^\\^_=]*\\\])${INNER}\\\]`,
  String.raw`\$\$${INNER}\$\$`,
  // Without a backslash in it, or with a blank before its end, "$…$" is about money or variables.
  String.raw`(?<!\\)\$(?=\S)[^$\n\\]*\\[^$\n]*[^$\s]\$(?!\d)`,
  // The brackets of a link and the borders of a table aren't part of a path.
  String.raw`(?:\b[A-Z]:|(?<!\w)\\)\\\w[^\s*\`)\]|]*`,
  String.raw`(?<![\w/])__[a-z_]+__`,
];
const CODE_OR_VERBATIM = new RegExp(`${CODE.join("|")}|(${VERBATIM.join("|")})`, "g");

/** Models write markdown more freely than its rules allow. This makes them mean what a reader expects. */
export const tidyReply = (text: string): string =>
  Array.from(readLines(text), tidyLine)
    .join("\n")
    .replace(CODE_OR_VERBATIM, (found, _fence, _marks, verbatim?: string) =>
      verbatim ? verbatim.replace(/[!-/:-@[-`{-~]/g, "\\$&") : found,
    );
