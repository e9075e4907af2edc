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
  let room = MOST_CHARACTERS;
  let line = 1;
  /** how long the current line is so far, and what is wanted of it */
  let length = 0;
  let text = "";

  /** Adds the current line. Returns how to go on reading if there is no room for all of it. */
  function endLine(): string | undefined {
    if (line < from) return undefined;
    const isTooLong = text.length > room;
    if (lines.length === count || room <= 0 || (isTooLong && lines.length && text.length <= MOST_CHARACTERS))
      return `More lines follow; go on with offset ${line}.`;
    lines.push(numbered(line, text.slice(0, room).replace(/\r$/, "")));
    const next = (line === from ? column : 1) + room;
    if (isTooLong)
      return `Line ${line} is longer than shown; call Read to go on with offset ${line} and column ${next}.`;
    room -= text.length + 1;
  }

  const end = (rest?: string): ReadLines => ({ text: lines.join("\n"), rest });
  for await (const piece of readInPieces(path))
    for (const [index, part] of piece.split("\n").entries()) {
      if (index > 0) {
        const rest = endLine();
        if (rest) return end(rest);
        line++;
        length = 0;
        text = "";
      }
      if (line >= from) text += part.slice(line === from ? Math.max(0, column - 1 - length) : 0);
      length += part.length;
      if (text.length > MOST_CHARACTERS) return end(endLine());
    }
  const last = length > 0 ? line : line - 1;
  if (last < from && from > 1) return end(`The file has only ${last} lines.`);
  return end(length > 0 ? endLine() : undefined);
}
