import { type MouseEvent, memo, type ReactNode, useEffect, useMemo, useState } from "react";
import syntax from "../codeView/syntax.module.css";
import { blockHtml, type DiffColumn, type LineColours } from "./blockHtml";
import styles from "./DiffView.module.css";
import { buildDiffBlocks, type DiffBlock, type DiffHunk } from "./diffBlocks";
import { useLineColours } from "./useLineColours";

export interface DiffViewProps {
  /** tells the language */
  name: string;
  hunks: readonly DiffHunk[];
  diffStyle?: "unified" | "split";
  wordWrap?: boolean;
  /** what stands beside a change; changes are numbered from 0 */
  renderChange?(index: number, isHovered: boolean): ReactNode;
  /** a double click on a line */
  onOpenLine?(line: number): void;
  /** called after every drawing */
  onReady?(): void;
}

/** The changes of a file, with the unchanged lines far from them folded away. */
export const DiffView = memo((props: DiffViewProps) => {
  const { name, hunks, diffStyle = "unified", wordWrap = false, onOpenLine, onReady } = props;
  const blocks = useMemo(() => buildDiffBlocks(hunks), [hunks]);
  const colours = useLineColours(name, hunks);
  const [hovered, setHovered] = useState<number | null>(null);
  /** unfolded gaps, by the first line in the new text */
  const [unfolded, setUnfolded] = useState<ReadonlySet<number>>(new Set());
  useEffect(() => onReady?.());

  // Without wrapping every line is as high as its neighbour, and each side can be scrolled by itself.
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
          {blocks.map((block) => {
            const firstLine = firstLineOf(block);
            const key = `${block.kind}:${firstLine}`;
            const shown = block.kind === "gap" && unfolded.has(firstLine) ? unfold(block) : block;
            if (shown.kind === "gap")
              return (
                <Gap key={key} gap={shown} onUnfold={() => setUnfolded(new Set(unfolded).add(firstLine))} />
              );
            const change = shown.kind === "change" ? shown.index : null;
            return (
              // biome-ignore lint/a11y/noStaticElementInteractions: only shows which controls belong to it
              <div key={key} className={styles.block} onMouseEnter={() => setHovered(change)}>
                <Lines block={shown} column={column} colours={colours} />
                {change !== null && place === columns.length - 1 && (
                  <div className={styles.controls}>{props.renderChange?.(change, hovered === change)}</div>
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

function firstLineOf(block: DiffBlock): number {
  const lines = block.kind === "change" ? [...block.added, ...block.removed] : block.lines;
  return lines[0]?.newNumber ?? lines[0]?.oldNumber ?? 0;
}

/** Tells which lines are folded away, and shows them. */
function Gap({ gap: { lines, count }, onUnfold }: { gap: GapBlock; onUnfold(): void }) {
  if (!lines.length) return <div className={styles.gap}>⋯ {count}</div>;
  return (
    <button type="button" className={styles.gap} aria-expanded={false} onClick={onUnfold}>
      ⋯ {lines[0].newNumber}–{lines.at(-1)?.newNumber}
    </button>
  );
}

interface LinesProps {
  block: Exclude<DiffBlock, GapBlock>;
  column: DiffColumn;
  colours: LineColours;
}

const Lines = memo(({ block, column, colours }: LinesProps) => {
  const html = useMemo(() => blockHtml(block, column, colours), [block, column, colours]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: made here of escaped text
  return <div dangerouslySetInnerHTML={{ __html: html }} />;
});
