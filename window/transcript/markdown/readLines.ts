/** A line of markdown with what stands around it. */
export interface MarkdownLine {
  /** where it begins in the text */
  start: number;
  text: string;
  isBlank: boolean;
  /** within a fenced block that began in a line before */
  isCode: boolean;
  /** the next entry of a list that stands in nothing else */
  isNextEntry: boolean;
  /** columns by which it stands deeper than text may, so that it would be read as code */
  excess: number;
}

const FENCE = /^(`{3,}|~{3,})(.*)$/;
const LIST_SIGN = /^(?:[-*+]|\d{1,9}[.)])(?: {1,4}(?=\S)| *$)/;
/** The first line of a footnote. What belongs to the note is indented by at least the depth below. */
const NOTE = /^\[\^[^\]\s]+\]:/;
const NOTE_DEPTH = 4;
const TAB_WIDTH = 4;
/** Deeper than this, a line counts as code. */
const DEEPEST = 3;

interface Fence {
  marks: string;
  /** the column of the list item's text that holds it */
  item: number;
  excess: number;
}

/** The column behind the blanks at `from`. */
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

/** Reads a text as far as needed to tell its code and its lists from the rest. */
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
