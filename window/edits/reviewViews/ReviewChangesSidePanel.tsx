import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { pathBaseName, toSlashRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import { CheckIcon, Tooltip, UndoIcon, useArmedAction } from "../../kit";
import { getReviewSession } from "../review/reviewSessions";
import { DiffAccept, DiffRevert } from "./ReviewActionButtons";
import styles from "./ReviewChangesSidePanel.module.css";
import { type ReviewFileActions, ReviewFileRow } from "./ReviewFileRow";
import { useReviewEntries } from "./useReviewEntries";

interface ReviewChangesSidePanelProps extends ReviewFileActions {
  chatId: string;
  selectedPath: string | null;
  onRevertAll(): unknown;
  onAcceptAll(): unknown;
  /** it fills its place instead of having a width of its own */
  embedded?: boolean;
  completeByPath: ReadonlySet<string>;
}

/** The files of a review, to go through and to decide on. */
export function ReviewChangesSidePanel(props: ReviewChangesSidePanelProps) {
  const { chatId, selectedPath, completeByPath } = props;
  const { t } = useTranslation();
  const { entries, totalAdded, totalRemoved } = useReviewEntries(chatId);
  const isAllAccepted = entries.length > 0 && entries.every(({ completed }) => completed);
  const names = entries.map(({ filePath }) => pathBaseName(filePath));
  /** Files of one name are told apart by their folders. */
  const nameOf = (path: string): string => {
    const name = pathBaseName(path);
    const isTaken = names.indexOf(name) !== names.lastIndexOf(name);
    return isTaken ? toSlashRelativePath(getReviewSession(chatId).resolveProjectDir(), path) : name;
  };
  const list = useRef<HTMLElement>(null);
  const focusSelected = useSelectedRow(list, selectedPath);

  return (
    <section
      ref={list}
      className={styles.panel}
      data-embedded={props.embedded || undefined}
      aria-label={t("chat:review.fileListLabel")}
    >
      <header className={styles.header}>
        <span className={styles.title}>{t("chat:review.label")}</span>
        {isAllAccepted ? (
          <span className={styles.accepted} role="img" aria-label={t("chat:review.allChangesAccepted")}>
            <CheckIcon size={13} /> {t("chat:review.accepted")}
          </span>
        ) : (
          <span className={styles.totals}>
            <span className={styles.added}>+{totalAdded}</span>{" "}
            <span className={styles.removed}>-{totalRemoved}</span>
          </span>
        )}
      </header>
      {entries.length > 0 && (
        <BulkActions {...props} pending={entries.filter(({ completed }) => !completed).length} />
      )}
      {entries.length === 0 && <p className={styles.empty}>{t("chat:review.noFileChanges")}</p>}
      <div className={styles.rows}>
        {entries.map((entry) => (
          <ReviewFileRow
            key={entry.filePath}
            {...props}
            entry={entry}
            name={nameOf(entry.filePath)}
            isSelected={entry.filePath === selectedPath}
            isComplete={completeByPath.has(entry.filePath)}
            onActed={focusSelected}
          />
        ))}
      </div>
    </section>
  );
}

type BulkActionsProps = Pick<ReviewChangesSidePanelProps, "onRevertAll" | "onAcceptAll"> & {
  /** how many files aren't accepted */
  pending: number;
};

function BulkActions({ onRevertAll, onAcceptAll, pending }: BulkActionsProps) {
  const { t } = useTranslation();
  const [isBusy, setBusy] = useState(false);
  const run = async (act: () => unknown) => {
    if (isBusy) return;
    setBusy(true);
    try {
      await act();
    } finally {
      setBusy(false);
    }
  };
  const revertAll = useArmedAction(() => void run(onRevertAll));
  const isEnabled = pending > 0 && !isBusy;
  const { isArmed, disarm } = revertAll;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only losing the button disarms it
  useEffect(() => {
    if (!isEnabled) disarm();
  }, [isEnabled]);

  return (
    <div className={styles.bulk}>
      <Tooltip
        content={t("chat:review.revertAllTitle")}
        direction="bottom"
        disabled={!isEnabled}
        wrapperStyles={{ flex: 1 }}
      >
        <DiffRevert
          className={styles.bulkButton}
          muted={!isArmed}
          disabled={!isEnabled}
          onClick={revertAll.click}
        >
          {!isArmed && <UndoIcon size={12} />}
          {isArmed ? t("chat:review.revertFiles", { count: pending }) : t("chat:review.revertAll")}
        </DiffRevert>
      </Tooltip>
      <Tooltip
        content={t("chat:review.acceptAllTitle")}
        direction="bottom"
        disabled={!isEnabled}
        wrapperStyles={{ flex: 1 }}
      >
        <DiffAccept
          className={styles.bulkButton}
          disabled={!isEnabled}
          onClick={() => {
            disarm();
            void run(onAcceptAll);
          }}
        >
          <CheckIcon size={12} />
          {t("chat:fileEdit.acceptAll")}
        </DiffAccept>
      </Tooltip>
    </div>
  );
}

/** Keeps the selected row in view and, after the first showing, focused. Answers what brings the focus back. */
function useSelectedRow(list: React.RefObject<HTMLElement | null>, selectedPath: string | null): () => void {
  const isFirst = useRef(true);
  const focusSelected = () => {
    const row = list.current?.querySelector<HTMLElement>("[aria-current='true']");
    if (row) row.focus({ preventScroll: true });
    else if (list.current?.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection moves the list
  useLayoutEffect(() => {
    list.current?.querySelector("[aria-current='true']")?.scrollIntoView({ block: "nearest" });
    if (!isFirst.current) focusSelected();
    isFirst.current = false;
  }, [selectedPath]);
  return () => requestAnimationFrame(focusSelected);
}
