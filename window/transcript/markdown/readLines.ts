/** A line of markdown and its role in the text. */
export interface MarkdownLine {
  /** the line's position in the text */
  start: number;
  text: string;
  isBlank: boolean;
  /** the line belongs to a fenced block that began above it */
  isCode: boolean;
  /** the line starts a further entry of a list that isn't nested */
  isNextEntry: boolean;
  /** how many columns the line is indented too far; with them, it would count as code */
  excess: number;
}

const FENCE = /^(`{3,}|~{3,})(.*)$/;
const LIST_SIGN = /^(?:[-*+]|\d{1,9}[.)])(?: {1,4}(?=\S)| *$)/;
/** The first line of a footnote. Further lines of the note are indented by at least `NOTE_DEPTH`. */
const NOTE = /^\[\^[^\]\s]+\]:/;
const NOTE_DEPTH = 4;
const TAB_WIDTH = 4;
/** A line that is indented deeper than this counts as code. */
const DEEPEST = 3;

interface Fence {
  marks: string;
  /** the column where the text of the surrounding list item begins; 0 outside a list */
  item: number;
  excess: number;
}

/** The column and the position of the first character after the blanks at `from`. */
export function columnAfter(text: string, from = 0): { column: number; at: number } {
  let column = 0;
  let at = from;
  for (; text[at] === " " || text[at] === "\t"; at++) column += text[at] === "\t" ? TAB_WIDTH : 1;
  return { column, at };
}

function openFence(content: string, item: number, excess: number): Fence | undefined {
  const [, marks, info] = FENCE.exec(content) ?? [];
  return marks && !(marks[0] === "`" && info.includes("`")) ? { marks, item, excess } : undefined;
}

const closes = ({ marks }: Fence, content: string): boolean => {
  const [, own, rest] = FENCE.exec(content) ?? [];
  return Boolean(own?.startsWith(marks) && !rest.trim());
};

/** Splits a text into lines, and marks which belong to code and to lists. */
export function* readLines(text: string): Generator<MarkdownLine> {
  /** the columns at which the texts of the open list items begin */
  const items: number[] = [];
  let fence: Fence | undefined;
  for (let start = 0; start < text.length; ) {
    const end = text.indexOf("\n", start);
    const line = text.slice(start, end < 0 ? undefined : end);
    const { column, at } = columnAfter(line);
    const isBlank = line.trim() === "";
    // Code in a list item ends with the item, even if its closing marks are missing.
    if (fence && !isBlank && column < fence.item) fence = undefined;
    if (fence) {
      yield { start, text: line, isBlank, isCode: true, isNextEntry: false, excess: fence.excess };
      if (closes(fence, line.slice(at))) fence = undefined;
    } else if (isBlank) yield { start, text: line, isBlank, isCode: false, isNextEntry: false, excess: 0 };
    else {
      const isInList = items.length > 0;
      while (items.length > 0 && column < items[items.length - 1]) items.pop();
      const excess = Math.max(0, column - (items.at(-1) ?? 0) - DEEPEST);
      let content = line.slice(at);
      let place = column - excess;
      for (let sign = LIST_SIGN.exec(content); sign; sign = LIST_SIGN.exec(content)) {
        place += Math.max(sign[0].trimEnd().length + 1, sign[0].length);
        items.push(place);
        content = content.slice(sign[0].length);
        if (!content) break;
      }
      const isNextEntry = isInList && column === 0 && content !== line;
      if (items.length === 0 && NOTE.test(content)) items.push(NOTE_DEPTH);
      fence = openFence(content, items.at(-1) ?? 0, excess);
      yield { start, text: line, isBlank, isCode: false, isNextEntry, excess };
    }
    if (end < 0) break;
    start = end + 1;
  }
}
