import { columnAfter, type MarkdownLine, readLines } from "./readLines";

const CODE_IN_ROW = /`(?=\S)[^`]*[^`\s]`/g;

/** Keeps a line in its list and out of a block of code, and a "|" in code from ending a table's cell. */
function tidyLine({ text, isCode, column }: MarkdownLine): string {
  const { column: written, at } = columnAfter(text);
  const line = column < written ? " ".repeat(column) + text.slice(at) : " ".repeat(column - written) + text;
  if (isCode) return line;
  // Below a text, "---" would make a heading of it.
  if (/^---\s*$/.test(line)) return `\n${line}`;
  return text.startsWith("|", at)
    ? line.replace(CODE_IN_ROW, (code) => code.replace(/(?<!\\)\|/g, "\\|"))
    : line;
}

/** Any text up to a blank line. */
const INNER = String.raw`(?:.|\n(?!\s*\n))+?`;
const CODE = [String.raw`(\`{3,}|~{3,})[^]*?(?:\1|$)`, String.raw`(\`+)${INNER}\2`];
/** What stays as it's written: formulas, paths of Windows, and names such as "__init__". */
const VERBATIM = [
  String.raw`\\\(${INNER}\\\)`,
  // Without any sign of a formula, as in "\[Your name\]", the brackets are merely escaped.
  String.raw`\\\[(?![^\\^_=]*\\\])${INNER}\\\]`,
  String.raw`\$\$${INNER}\$\$`,
  // With a backslash in it, "$…$" isn't about money.
  String.raw`\$(?=\S)[^$\n\\]*\\[^$\n]*\$(?!\d)`,
  String.raw`(?:\b[A-Z]:|(?<!\w)\\)\\\w[^\s*\`]*`,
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
