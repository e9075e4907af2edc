import { type MouseEvent, memo, type ReactNode, useMemo, useRef, useState } from "react";
import { useNearness } from "../../kit";
import syntax from "../codeView/syntax.module.css";
import {
  type BlockMarks,
  countRows,
  type DiffColumn,
  findMarks,
  type LineColours,
  type LinesBlock,
  longestLine,
  rowsHtml,
} from "./blockHtml";
import styles from "./DiffView.module.css";
import { buildDiffBlocks, type DiffBlock, type DiffHunk, type DiffLine } from "./diffBlocks";
import { useLineColours } from "./useLineColours";

export interface DiffViewProps {
  /** the file's name, which determines the language */
  name: string;
  hunks: readonly DiffHunk[];
  /** whether the lines that the hunks don't change are new as well */
  isNewFile?: boolean;
  diffStyle?: "unified" | "split";
  wordWrap?: boolean;
  /** draws the controls beside a change; changes are numbered from 0 */
  renderChange?(index: number, isHovered: boolean): ReactNode;
  /** called on a double click on a line */
  onOpenLine?(line: number): void;
}

/** The changes of a file. Unchanged lines far from them are folded. */
export const DiffView = memo((props: DiffViewProps) => {
  const { name, hunks, isNewFile, diffStyle = "unified", wordWrap = false, onOpenLine } = props;
  const blocks = useMemo(() => buildDiffBlocks(hunks, isNewFile), [hunks, isNewFile]);
  const colours = useLineColours(name, hunks);
  const [hovered, setHovered] = useState<number | null>(null);
  /** unfolded gaps, each by its first line's number in the new text */
  const [unfolded, setUnfolded] = useState<ReadonlySet<number>>(new Set());

  // Without wrapping, all lines have the same height, so each side can scroll sideways by itself.
  const split: DiffColumn[] = wordWrap ? ["rows"] : ["old", "new"];
  const columns = diffStyle === "split" ? split : (["unified"] as const);

  const openLine = ({ target }: MouseEvent) => {
    const line = target instanceof Element ? target.closest<HTMLElement>("[data-line]") : null;
    if (line) onOpenLine?.(Math.max(1, Number(line.dataset.line) || 1));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: each change has a button that opens the file
    <div
      className={`${styles.diff} ${syntax.syntax} ${wordWrap ? styles.wrapping : ""}`}
      onDoubleClick={openLine}
      onMouseLeave={() => setHovered(null)}
    >
      {columns.map((column, place) => (
        <div key={column} className={styles.column} data-column={column}>
          {blocks.map((block, at) => {
            const line = firstLineOf(block);
            const firstLine = line?.newNumber ?? line?.oldNumber ?? 0;
            // A deleted line can have the same number as an added one.
            const key = line ? `${block.kind}:${line.oldNumber}:${line.newNumber}` : at;
            const shown = block.kind === "gap" && unfolded.has(firstLine) ? unfold(block) : block;
            if (shown.kind === "gap")
              return (
                <Gap key={key} gap={shown} onUnfold={() => setUnfolded(new Set(unfolded).add(firstLine))} />
              );
            const change = shown.kind === "change" ? shown.index : null;
            return (
              // biome-ignore lint/a11y/noStaticElementInteractions: only shows which controls belong to it
              <div key={key} className={styles.block} onMouseEnter={() => setHovered(change)}>
                <Lines
                  block={shown}
                  column={column}
                  colours={colours}
                  wraps={wordWrap}
                  isAtTop={at < BLOCKS_AT_TOP}
                />
                {props.renderChange && change !== null && (
                  // Both columns need this element, or the lines of one column would stand higher.
                  <div className={styles.controls}>
                    {place === columns.length - 1 && props.renderChange(change, hovered === change)}
                  </div>
                )}
              </div>
            );
          })}
        </div>
      ))}
    </div>
  );
});

type GapBlock = Extract<DiffBlock, { kind: "gap" }>;

const unfold = ({ lines }: GapBlock): DiffBlock => ({ kind: "context", lines });

const firstLineOf = (block: DiffBlock): DiffLine | undefined =>
  (block.kind !== "change" ? block.lines : block.added.length > 0 ? block.added : block.removed)[0];

/** Shows which lines are folded, and unfolds them on a click. */
function Gap({ gap: { lines, count }, onUnfold }: { gap: GapBlock; onUnfold(): void }) {
  if (!lines.length) return <div className={styles.gap}>⋯ {count}</div>;
  return (
    <button type="button" className={styles.gap} aria-expanded={false} onClick={onUnfold}>
      ⋯ {lines[0].newNumber}–{lines.at(-1)?.newNumber}
    </button>
  );
}

interface LinesProps {
  block: LinesBlock;
  column: DiffColumn;
  colours: LineColours;
  wraps: boolean;
  isAtTop: boolean;
}

/** How many lines are drawn and removed together. */
const SECTION_ROWS = 100;
/** How many lines a group of sections holds. Far from the visible part, one empty element replaces the whole group. */
const GROUP_ROWS = 5000;
const LINE_PX = 18;
const NEAR_PX = 1500;
const BLOCKS_AT_TOP = 10;

const Lines = memo(({ block, wraps, isAtTop, ...drawn }: LinesProps) => {
  const marks = useMemo(() => findMarks(block), [block]);
  // The widest line sets the width, so that the width stays the same whichever lines are drawn.
  const minWidth = useMemo(() => (wraps ? undefined : `${longestLine(block)}ch`), [wraps, block]);
  return (
    <div style={{ minWidth }}>
      <Sections
        {...{ block, marks, ...drawn }}
        from={0}
        to={countRows(block, drawn.column)}
        isAtTop={isAtTop}
      />
    </div>
  );
});

interface SectionProps extends Omit<LinesProps, "wraps"> {
  marks: BlockMarks;
  from: number;
  to: number;
}

function Sections({ from, to, isAtTop, ...drawn }: SectionProps) {
  const rows = to - from > GROUP_ROWS ? GROUP_ROWS : SECTION_ROWS;
  const starts = Array.from({ length: Math.ceil((to - from) / rows) }, (_, place) => from + place * rows);
  return starts.map((start) => (
    <Section
      key={start}
      {...drawn}
      from={start}
      to={Math.min(to, start + rows)}
      isAtTop={isAtTop && start === 0}
    />
  ));
}

/** Some lines of a block. Far from the visible part, they are replaced by an empty element of the same height. */
const Section = memo((props: SectionProps) => {
  const { block, marks, column, colours, from, to, isAtTop } = props;
  const element = useRef<HTMLDivElement>(null);
  const { isNear, height = (to - from) * LINE_PX } = useNearness(element, NEAR_PX, isAtTop);
  const isGroup = to - from > SECTION_ROWS;
  const html = useMemo(
    () => (isNear && !isGroup ? rowsHtml(block, marks, column, colours, [from, to]) : ""),
    [isNear, isGroup, block, marks, column, colours, from, to],
  );
  const style = isNear ? undefined : { height };
  if (isGroup)
    return (
      <div ref={element} style={style}>
        {isNear && <Sections {...props} />}
      </div>
    );
  // biome-ignore lint/security/noDangerouslySetInnerHtml: made here of escaped text
  return <div ref={element} style={style} dangerouslySetInnerHTML={{ __html: html }} />;
});
