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
  /** the column at which the line has to begin, so that it isn't read as code and stays in its list item */
  column: number;
}

const FENCE = /^(`{3,}|~{3,})(.*)$/s;
const LIST_SIGN = /^(?:[-*+]|\d{1,9}[.)])(?:(?: {1,4}|\t)(?=\S)| *$)/;
/** The first line of a footnote. Further lines of the note are indented by at least `NOTE_DEPTH`. */
const NOTE = /^\[\^[^\]\s]+\]:/;
const NOTE_DEPTH = 4;
const TAB_WIDTH = 4;
/** A line that is indented deeper than this counts as code. */
const DEEPEST = 3;
/** A line that is indented by this much more than a list item belongs to it, even if the item's number is wider. */
const ITEM_DEPTH = 2;

interface Item {
  /** the column from which a line belongs to the item */
  from: number;
  /** the column at which the item's text begins */
  text: number;
  /** by how many columns the item has to be moved */
  shift: number;
}

interface Fence {
  marks: string;
  /** the column at which the marks have to begin */
  column: number;
  /** by how many columns the code has to be moved, so that none of it begins further left than the marks */
  shift: number;
}

/** The column and the position of the first character after the blanks at the start of a line. */
export function columnAfter(text: string): { column: number; at: number } {
  let column = 0;
  let at = 0;
  for (; text[at] === " " || text[at] === "\t"; at++) column += text[at] === "\t" ? TAB_WIDTH : 1;
  return { column, at };
}

const opensFence = (content: string): string | undefined => {
  const [, marks, info] = FENCE.exec(content) ?? [];
  return marks?.startsWith("`") && info.includes("`") ? undefined : marks;
};

const closes = ({ marks }: Fence, content: string): boolean => {
  const [, own, rest] = FENCE.exec(content) ?? [];
  return Boolean(own?.startsWith(marks) && !rest.trim());
};

/** Splits a text into lines, and marks which belong to code and to lists. */
export function* readLines(text: string): Generator<MarkdownLine> {
  const items: Item[] = [];
  let fence: Fence | undefined;
  for (let start = 0; start < text.length; ) {
    const end = text.indexOf("\n", start);
    const line = text.slice(start, end < 0 ? undefined : end);
    const { column: written, at } = columnAfter(line);
    const isBlank = line.trim() === "";
    const found = { start, text: line, isBlank, isCode: false, isNextEntry: false, column: written };
    if (fence) {
      const isEnd = closes(fence, line.slice(at));
      if (!isBlank) fence.shift = Math.max(fence.shift, fence.column - written);
      yield { ...found, isCode: true, column: isEnd ? fence.column : written + fence.shift };
      if (isEnd) fence = undefined;
    } else if (isBlank) yield found;
    else {
      const isInList = items.length > 0;
      while (items.length > 0 && written < items[items.length - 1].from) items.pop();
      const outer = items.at(-1) ?? { text: 0, shift: 0 };
      const column = outer.shift + Math.min(Math.max(written, outer.text), outer.text + DEEPEST);
      const shift = column - written;
      let content = line.slice(at);
      let place = written;
      for (let sign = LIST_SIGN.exec(content); sign; sign = LIST_SIGN.exec(content)) {
        const from = place + ITEM_DEPTH;
        place += Math.max(sign[0].trimEnd().length + 1, sign[0].length);
        items.push({ from, text: place, shift });
        content = content.slice(sign[0].length);
        if (!content) break;
      }
      const isNextEntry = isInList && written === 0 && content !== line;
      if (items.length === 0 && NOTE.test(content)) items.push({ from: NOTE_DEPTH, text: NOTE_DEPTH, shift });
      const marks = opensFence(content);
      if (marks) fence = { marks, column: place + shift, shift };
      yield { ...found, isNextEntry, column };
    }
    if (end < 0) break;
    start = end + 1;
  }
}
