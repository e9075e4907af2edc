import { readInPieces } from "../../disk/readFile";

/** How much of a file the model gets with one tool call. */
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
  /** the lines, each after its number and a tab */
  text: string;
  /** tells the model how to go on reading; undefined at the file's end */
  rest?: string;
}

const numbered = (line: number, text: string): string => `${String(line).padStart(6)}\t${text}`;

/** Reads a part of a text file. Only this part is kept in memory, however long the file's lines are. */
export async function readLines(path: string, { from, count, column }: LineRange): Promise<ReadLines> {
  const lines: string[] = [];
  let line = 1;
  let hasBegun = false;
  let unwanted = column - 1;
  /** the current line, as far as it can be shown */
  let text = "";
  let length = 0;
  let rest: string | undefined;

  /** Returns false when enough has been read. */
  function endLine(): boolean {
    const room = MOST_CHARACTERS - length;
    const isTooLong = text.length > room;
    if (line < from) return true;
    if (lines.length === count || room <= 0 || (isTooLong && lines.length && text.length <= MOST_CHARACTERS))
      rest = `More lines follow; go on with offset ${line}.`;
    else if (isTooLong) {
      const next = (line === from ? column : 1) + room;
      lines.push(numbered(line, text.slice(0, room)));
      rest = `Line ${line} is longer than shown; call Read to go on with offset ${line} and column ${next}.`;
    } else {
      lines.push(numbered(line, text.replace(/\r$/, "")));
      length += text.length + 1;
      unwanted = 0;
      text = "";
    }
    return !rest;
  }

  /** Returns false when enough has been read. */
  function take(piece: string): boolean {
    hasBegun ||= piece !== "";
    if (line < from) return true;
    text += piece.slice(unwanted, unwanted + MOST_CHARACTERS + 1 - text.length);
    unwanted = Math.max(0, unwanted - piece.length);
    return text.length <= MOST_CHARACTERS || endLine();
  }

  function takeAll(content: string): boolean {
    return content.split("\n").every((piece, index) => {
      if (index > 0) {
        if (!endLine()) return false;
        line++;
        hasBegun = false;
      }
      return take(piece);
    });
  }

  for await (const piece of readInPieces(path)) if (!takeAll(piece)) return { text: lines.join("\n"), rest };
  if (hasBegun) endLine();
  const last = hasBegun ? line : line - 1;
  if (!lines.length && from > 1 && last < from) rest = `The file has only ${last} lines.`;
  return { text: lines.join("\n"), rest };
}
