/*
 * Lists the files of a batch read, each with a header and, when opened, its code. The parent holds
 * which files are open as a set of positions in the results, and the rows just report clicks. One
 * test, isExpandable, decides both which rows react and which ones the button for all files
 * covers, so the two can't disagree.
 */
import { useState } from "react";
import { CodeBlockView } from "../../../edits";
import { useTranslation } from "../../../i18n";
import { PathPill } from "../../mentions/PathPill";
import { RowToggle } from "../RowToggle";
import styles from "./BatchReadOutput.module.css";
import { type BatchReadEntry, batchReadErrorLabel } from "./batchRead";
import { countOutputLines } from "./outputText";

/**
 * A failed read, an empty file or one without text has nothing to unfold.
 */
const isExpandable = ({ success, content }: BatchReadEntry): boolean =>
  success && countOutputLines(content) > 0;

/** The files that one call has read. Each can be opened. */
export function BatchReadOutput({ results }: { results: readonly BatchReadEntry[] }) {
  const { t } = useTranslation();
  // Each change builds a new set, because React compares by identity and would miss a change made
  // in place.
  const [open, setOpen] = useState<ReadonlySet<number>>(new Set());
  // Keeps the positions in the full list: if the second of three files failed, this is [0, 2].
  const expandable = results.flatMap((entry, index) => (isExpandable(entry) ? index : []));
  // With [0, 2] expandable and just 0 open this is false, so the button opens both, and the next
  // click closes them. For an empty list it would be true, but then the button isn't drawn.
  const areAllOpen = expandable.every((index) => open.has(index));

  return (
    <div className={styles.files}>
      {expandable.length > 0 && (
        <button
          type="button"
          className={styles.all}
          onClick={() => setOpen(new Set(areAllOpen ? [] : expandable))}
        >
          {t(areAllOpen ? "chat:batchRead.collapseAll" : "chat:batchRead.expandAll")}
        </button>
      )}
      {results.map((entry, index) => (
        <BatchReadFile
          key={entry.filePath}
          entry={entry}
          isOpen={open.has(index)}
          onToggle={() =>
            setOpen(
              new Set(open.has(index) ? [...open].filter((other) => other !== index) : [...open, index]),
            )
          }
        />
      ))}
    </div>
  );
}

interface BatchReadFileProps {
  entry: BatchReadEntry;
  isOpen: boolean;
  onToggle(): void;
}

/**
 * The RowToggle has no handler, so its click reaches the header around it and toggles once. The
 * column for line numbers fits the last one: 3 lines from 98 end at 100, which takes 3 digits.
 */
function BatchReadFile({ entry, isOpen, onToggle }: BatchReadFileProps) {
  const { filePath, content, extension, startLineNumber } = entry;
  const canOpen = isExpandable(entry);
  const label = useLabel(entry);
  return (
    <section>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the button inside can be reached by keyboard */}
      <div
        className={styles.header}
        data-expandable={canOpen || undefined}
        onClick={canOpen ? onToggle : undefined}
      >
        <PathPill path={filePath} />
        <span className={entry.success ? styles.label : styles.failure}>{label}</span>
        {canOpen && <RowToggle isOpen={isOpen} label={`${filePath}, ${label}`} />}
      </div>
      {isOpen && content !== undefined && (
        <div className={styles.code}>
          <CodeBlockView
            extension={extension}
            startLineNumber={startLineNumber}
            numDigits={String(countOutputLines(content) + startLineNumber - 1).length}
          >
            {content}
          </CodeBlockView>
        </div>
      )}
    </section>
  );
}

/**
 * The order matters: a failure is told first, then the kind of media, and lines are counted just
 * for what remains.
 */
function useLabel({ success, content, error, mediaType }: BatchReadEntry): string {
  const { t } = useTranslation();
  if (!success) return batchReadErrorLabel(error);
  // Any media type other than "pdf" is labelled as an image.
  if (mediaType) return t(mediaType === "pdf" ? "fileBrowser:files.pdf" : "fileBrowser:files.image");
  // Zero takes the plural, as in any count but 1.
  const count = countOutputLines(content);
  return `${count} ${t(count === 1 ? "chat:batchRead.lineSingular" : "chat:batchRead.linePlural")}`;
}
