import { diffTexts } from "../../../contract/diffTexts";

export const toPlainEnds = (text: string): string => text.replaceAll("\r\n", "\n");

/** Gives the text the line endings of the original file. New lines get the most common ending. */
export function withLineEndsOf(fileText: string, text: string): string {
  const windows = fileText.split("\r\n").length - 1;
  if (!windows) return text;
  const all = fileText.split("\n").length - 1;
  if (windows === all) return text.replaceAll("\n", "\r\n");
  const ownEnds = fileText.match(/\r?\n/g) ?? [];
  const newEnd = windows * 2 > all ? "\r\n" : "\n";
  let line = 0;
  return diffTexts(toPlainEnds(fileText), text)
    .map(({ value, removed, added, count = 0 }) => {
      const first = line;
      if (!added) line += count;
      if (removed) return "";
      let place = first;
      return value.replaceAll("\n", () => (added ? newEnd : ownEnds[place++]));
    })
    .join("");
}

/** Splits a text at LF, CRLF and single CR. */
export const splitLinesKeepingEndings = (text: string, keepEndings = false): string[] =>
  (text.match(/[^\r\n]*(?:\r\n|\n|\r)|[^\r\n]+$/g) ?? []).map((line) =>
    keepEndings ? line : line.replace(/[\r\n]+$/, ""),
  );

/** The text with no line breaks before it and exactly one after it. */
export const trimOuterNewlines = (text?: string | null): string =>
  `${(text ?? "").replace(/^\n+|\n+$/g, "")}\n`;
