import styles from "./DiffView.module.css";
import type { DiffBlock, DiffLine } from "./diffBlocks";
import type { Token } from "./lineHtml";
import { markWords, type Range } from "./markWords";
import { shownLineHtml } from "./shownLineHtml";

/** Both sides in one column, one side alone, or both side by side in rows. */
export type DiffColumn = "unified" | "old" | "new" | "rows";

/** the colours of each line, by its text */
export type LineColours = ReadonlyMap<string, readonly Token[]>;

type Kind = "context" | "removed" | "added";
interface ShownLine extends DiffLine {
  kind: Kind;
  marks?: readonly Range[];
}

/** Drawn as one text: thousands of lines would take too long as elements of the page's framework. */
export function blockHtml(
  block: Exclude<DiffBlock, { kind: "gap" }>,
  column: DiffColumn,
  colours: LineColours,
): string {
  const { removed, added } = sidesOf(block);
  const code = ({ text, marks, kind }: ShownLine) =>
    shownLineHtml(text, colours.get(text), marks, kind === "context") || "\n";
  const number = (value: number | undefined) => `<span class="${styles.number}">${value ?? ""}</span>`;
  const cell = (line: ShownLine | undefined, side: "oldNumber" | "newNumber") =>
    line
      ? `<div class="${styles.line} ${styles[line.kind]}" data-line="${line[side] ?? ""}">${number(line[side])}<code>${code(line)}</code></div>`
      : `<div class="${styles.line} ${styles.blank}">${number(undefined)}<code>\n</code></div>`;

  if (column === "unified") {
    const lines = block.kind === "context" ? removed : [...removed, ...added];
    return lines
      .map(
        (line) =>
          `<div class="${styles.line} ${styles[line.kind]}" data-line="${line.newNumber ?? line.oldNumber ?? ""}">${number(line.oldNumber)}${number(line.newNumber)}<code>${code(line)}</code></div>`,
      )
      .join("");
  }
  return Array.from({ length: Math.max(removed.length, added.length) }, (_, row) => {
    const left = column === "new" ? "" : cell(removed[row], "oldNumber");
    const right = column === "old" ? "" : cell(added[row], "newNumber");
    return column === "rows" ? `<div class="${styles.pair}">${left}${right}</div>` : left + right;
  }).join("");
}

function sidesOf(block: Exclude<DiffBlock, { kind: "gap" }>): { removed: ShownLine[]; added: ShownLine[] } {
  if (block.kind === "context") {
    const lines = block.lines.map((line): ShownLine => ({ ...line, kind: "context" }));
    return { removed: lines, added: lines };
  }
  const textsOf = (lines: readonly DiffLine[]) => lines.map(({ text }) => text);
  const [inRemoved, inAdded] = markWords(textsOf(block.removed), textsOf(block.added));
  return {
    removed: block.removed.map((line, place) => ({ ...line, kind: "removed", marks: inRemoved[place] })),
    added: block.added.map((line, place) => ({ ...line, kind: "added", marks: inAdded[place] })),
  };
}
