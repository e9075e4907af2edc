import { createReadStream } from "node:fs";
import { StringDecoder } from "node:string_decoder";

/** How much of a file one call shows. */
export const MOST_LINES = 2000;
export const MOST_CHARACTERS = 50_000;

export interface LineRange {
  /** counted from 1 */
  from: number;
  count: number;
  /** where in the first line to begin, counted from 1 */
  column: number;
}

export interface ReadLines {
  /** each line as blanks, its number, a tab and its text */
  text: string;
  /** what the model must know to go on reading; nothing at the file's end */
  rest?: string;
}

const numbered = (line: number, text: string): string => `${String(line).padStart(6)}\t${text}`;

/** Reads a part of a text file without loading what lies before and after it. */
export async function readLines(path: string, { from, count, column }: LineRange): Promise<ReadLines> {
  const lines: string[] = [];
  const decoder = new StringDecoder("utf8");
  let line = 1;
  let length = 0;
  let begun = "";
  let rest: string | undefined;

  /** Answers false when no more is wanted. */
  const take = (text: string, atEnd: boolean): boolean => {
    if (line >= from) {
      if (lines.length === count) {
        rest = `More lines follow; go on with offset ${line}.`;
        return false;
      }
      const start = line === from ? column - 1 : 0;
      const room = MOST_CHARACTERS - length;
      const shown = text.slice(start, start + room);
      if (room <= 0) {
        rest = `More lines follow; go on with offset ${line}.`;
        return false;
      }
      if (shown.length < text.length - start) {
        if (lines.length && text.length <= MOST_CHARACTERS)
          rest = `More lines follow; go on with offset ${line}.`;
        else {
          lines.push(numbered(line, shown));
          rest = `Line ${line} is longer than shown; go on with offset ${line} and column ${start + shown.length + 1}.`;
        }
        return false;
      }
      lines.push(numbered(line, shown.replace(/\r$/, "")));
      length += shown.length + 1;
    }
    if (!atEnd) line++;
    return true;
  };

  let wanted = true;
  for await (const chunk of createReadStream(path, { highWaterMark: 256 * 1024 })) {
    const pieces = (begun + decoder.write(chunk as Buffer)).split("\n");
    begun = pieces.pop() as string;
    for (const piece of pieces) if (wanted) wanted = take(piece, false);
    // One endless line fills the answer before it ends.
    if (wanted && line >= from && begun.length > column + MOST_CHARACTERS) wanted = take(begun, false);
    if (!wanted) break;
  }
  begun += decoder.end();
  if (wanted && begun) take(begun, true);
  const last = begun ? line : line - 1;
  if (!lines.length && from > 1 && last < from) rest = `The file has only ${last} lines.`;
  return { text: lines.join("\n"), rest };
}
