import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, useRef } from "react";
import type { GitCommitFile, GitError } from "../../../contract";
import { useTranslation } from "../../i18n";
import { styledElement } from "../../kit";
import { readErrorText } from "./gitCalls";
import styles from "./pieces.module.css";

export const SOURCE_CONTROL_ROW_HEIGHT = 24;

export const Muted = styledElement("p", styles.muted);

export const ReadError = ({ error }: { error: GitError }) => (
  <Muted role="alert" data-error={error.code !== "NOT_A_REPO" || undefined}>
    {readErrorText(error)}
  </Muted>
);

/**
 * Replaces control characters in file names: line breaks would run into the next row, and direction marks can hide the
 * real file extension.
 */
const withoutTricks = (name: string) =>
  name.replace(/[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu, "\ufffd");

/** A text that is cut off at the start, because its end says the most. */
export const EndOfText = ({ text, className = "" }: { text: string; className?: string }) => (
  <span className={`${styles.endOfText} ${className}`} title={text}>
    <bdi dir="ltr">{withoutTricks(text)}</bdi>
  </span>
);

export const StatusLetter = ({ letter }: { letter: string }) => (
  <span className={styles.letter} data-letter={letter}>
    {letter}
  </span>
);

export function ChangeCounts({ additions, deletions }: Pick<GitCommitFile, "additions" | "deletions">) {
  const { t } = useTranslation();
  if (additions === null || deletions === null)
    return <span className={styles.counts}>{t("common:sourceControl.binary")}</span>;
  return (
    <span className={styles.counts}>
      <span data-letter="A">+{additions}</span> <span data-letter="D">−{deletions}</span>
    </span>
  );
}

/** One line of a list. All buttons but the first appear on hover and focus. */
export const Row = styledElement("div", styles.row);
export const RowActions = styledElement("div", styles.actions);
export const rowButton = styles.rowButton;

interface FileButtonProps {
  path: string;
  origPath?: string;
  onSelect: () => void;
}

export function FileButton({ path, origPath, onSelect }: FileButtonProps) {
  // A repository inside the repository is listed as a folder, with a slash at the end.
  const nameAt = path.lastIndexOf("/", path.length - 2) + 1;
  const folder = path.slice(0, Math.max(0, nameAt - 1));
  return (
    <button
      type="button"
      className={styles.rowButton}
      title={origPath ? `${origPath} → ${path}` : path}
      onClick={onSelect}
    >
      <span className={styles.name} data-alone={(!folder && !origPath) || undefined}>
        {withoutTricks(path.slice(nameAt))}
      </span>
      <span className={`${styles.endOfText} ${styles.folder}`}>
        <bdi dir="ltr">{withoutTricks(origPath ? `${origPath} → ${folder || "."}` : folder)}</bdi>
      </span>
    </button>
  );
}

interface RowListProps<Item> {
  items: Item[];
  keyOf(item: Item): string;
  children(item: Item): ReactNode;
  testId: string;
}

/** Renders only the rows in view, because thousands of new files are common. The focused row is kept too. */
export function RowList<Item>({ items, keyOf, children, testId }: RowListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const focused = useRef(-1);
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => SOURCE_CONTROL_ROW_HEIGHT,
    rangeExtractor: (range) => {
      const drawn = defaultRangeExtractor(range);
      if (!items[focused.current] || drawn.includes(focused.current)) return drawn;
      // Sorted, because a row that moves in the DOM loses the focus.
      return [...drawn, focused.current].toSorted((a, b) => a - b);
    },
    overscan: 6,
  });
  return (
    <div ref={scroller} className={styles.list} data-testid={testId}>
      <div className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: what lies inside takes the focus
          <div
            key={keyOf(items[index])}
            className={styles.place}
            style={{ top: start, height: SOURCE_CONTROL_ROW_HEIGHT }}
            onFocus={() => {
              focused.current = index;
            }}
            onBlur={() => {
              focused.current = -1;
            }}
          >
            {children(items[index])}
          </div>
        ))}
      </div>
    </div>
  );
}
