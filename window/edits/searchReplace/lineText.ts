export type LineEnding = "\n" | "\r\n";

export const detectLineEnding = (text: string): LineEnding => (text.includes("\r\n") ? "\r\n" : "\n");

export function convertLineEndings(text: string, ending: LineEnding): string {
  const plain = text.replaceAll("\r\n", "\n");
  return ending === "\n" ? plain : plain.replaceAll("\n", "\r\n");
}

/** Lines end at LF, at CRLF and at a lone CR; a last line without a break counts too. */
export const splitLinesKeepingEndings = (text: string, keepEndings = false): string[] =>
  (text.match(/[^\r\n]*(?:\r\n|\n|\r)|[^\r\n]+$/g) ?? []).map((line) =>
    keepEndings ? line : line.replace(/[\r\n]+$/, ""),
  );

/** No line breaks before the text and exactly one after it. */
export const trimOuterNewlines = (text?: string | null): string =>
  `${(text ?? "").replace(/^\n+|\n+$/g, "")}\n`;
