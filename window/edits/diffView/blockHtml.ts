/*
 * Turns blocks of diff lines into HTML rows. The word marks are found once for a block and passed
 * in with the colours, so that any range of its rows can be built separately. Row numbers start at
 * 0 in each block, and `countRows` and `rowsHtml` must agree on how a column arranges them.
 */
import styles from "./DiffView.module.css";
import type { DiffBlock, DiffLine } from "./diffBlocks";
import { readablePart, type Token } from "./lineHtml";
import { markWords, type Range } from "./markWords";
import { shownLineHtml } from "./shownLineHtml";

/** "unified" shows both sides in one column, "old" and "new" one side alone, "rows" both sides next to each other. */
export type DiffColumn = "unified" | "old" | "new" | "rows";

/** the colours of each line, by its text */
export type LineColours = ReadonlyMap<string, readonly Token[]>;

/** The changed words of a block's removed lines and of its added lines. */
export type BlockMarks = ReturnType<typeof markWords>;
export type LinesBlock = Exclude<DiffBlock, { kind: "gap" }>;

const textsOf = (lines: readonly DiffLine[]) => lines.map(({ text }) => text);

/**
 * Words can only be compared if the change has both sides. Otherwise both lists are empty, and
 * looking up a row's marks gives undefined.
 */
export const findMarks = (block: LinesBlock): BlockMarks =>
  block.kind === "change" && block.removed.length > 0 && block.added.length > 0
    ? markWords(textsOf(block.removed), textsOf(block.added))
    : [[], []];

export function countRows(block: LinesBlock, column: DiffColumn): number {
  if (block.kind === "context") return block.lines.length;
  const [removed, added] = [block.removed.length, block.added.length];
  // With 3 removed lines and 1 added, "unified" has 4 rows and the other columns have 3. "old" and
  // "new" get the same count, so they stay level.
  return column === "unified" ? removed + added : Math.max(removed, added);
}

type Side = "removed" | "added";
interface ShownLine extends DiffLine {
  kind: "context" | Side;
  marks?: readonly Range[];
}

/** The length of the block's longest line, in shown characters. */
export const longestLine = (block: LinesBlock): number =>
  (block.kind === "context" ? block.lines : [...block.removed, ...block.added]).reduce(
    (most, { text }) => (text.length > most ? Math.max(most, readablePart(text).length) : most),
    0,
  );

function lineAt(block: LinesBlock, marks: BlockMarks, side: Side, row: number): ShownLine | undefined {
  // A context line is the same for both sides. Past the end, the result is undefined, which
  // callers draw as nothing or as a blank row.
  if (block.kind === "context") return block.lines[row] && { ...block.lines[row], kind: "context" };
  const line = block[side][row];
  return line && { ...line, kind: side, marks: marks[side === "removed" ? 0 : 1][row] };
}

const numberHtml = (value: number | undefined) => `<span class="${styles.number}">${value ?? ""}</span>`;

const shownHtml = (line: ShownLine, colours: LineColours, numbers: (number | undefined)[]) => {
  const { text, marks, kind } = line;
  // An empty line gets a line break, so that its row still has a height.
  const code = shownLineHtml(text, colours.get(text), marks, kind === "context") || "\n";
  // The last number that is set wins: the new one if there is one, else the old. A double click on
  // the row opens this line.
  return `<div class="${styles.line} ${styles[kind]}" data-line="${numbers.findLast(Boolean) ?? ""}">${numbers.map(numberHtml).join("")}<code>${code}</code></div>`;
};

/**
 * Fills the shorter side of a change. Without `data-line`, a double click on it opens nothing.
 */
const BLANK = `<div class="${styles.line} ${styles.blank}">${numberHtml(undefined)}<code>\n</code></div>`;

/** Builds the rows as one HTML text, since hundreds of lines would be too slow as React elements. */
export function rowsHtml(
  block: LinesBlock,
  marks: BlockMarks,
  column: DiffColumn,
  colours: LineColours,
  [from, to]: readonly [number, number],
): string {
  const removed = column === "unified" && block.kind === "change" ? block.removed.length : 0;
  const rowHtml = (row: number) => {
    if (column === "unified") {
      // The removed lines come first: with 2 of them, row 2 shows the first added line.
      const isAdded = block.kind === "change" && row >= removed;
      const line = lineAt(block, marks, isAdded ? "added" : "removed", isAdded ? row - removed : row);
      return line ? shownHtml(line, colours, [line.oldNumber, line.newNumber]) : "";
    }
    const [before, after] = [lineAt(block, marks, "removed", row), lineAt(block, marks, "added", row)];
    const left = before ? shownHtml(before, colours, [before.oldNumber]) : BLANK;
    const right = after ? shownHtml(after, colours, [after.newNumber]) : BLANK;
    if (column === "rows") return `<div class="${styles.pair}">${left}${right}</div>`;
    return column === "old" ? left : right;
  };
  // `to` is exclusive, so adjoining ranges repeat no row.
  return Array.from({ length: to - from }, (_, place) => rowHtml(from + place)).join("");
}
