import type { MouseEvent } from "react";
import type { ReviewSnapshotEntry } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CheckIcon, type Icon, IconButton, UndoIcon } from "../../kit";
import styles from "./ReviewChangesSidePanel.module.css";

export interface ReviewFileActions {
  onSelectPath(path: string): void;
  onAcceptFile(path: string): unknown;
  onRevertFile(path: string): unknown;
  onUndoFile(path: string): unknown;
}

interface ReviewFileRowProps extends ReviewFileActions {
  entry: ReviewSnapshotEntry;
  name: string;
  isSelected: boolean;
  isComplete: boolean;
  /** one of the row's buttons was used */
  onActed(): void;
}

export function ReviewFileRow(props: ReviewFileRowProps) {
  const { entry, name, isSelected, isComplete, onActed } = props;
  const { filePath, added, removed } = entry;
  const { t } = useTranslation();

  const action = (icon: Icon, label: string, act: (path: string) => unknown) => (
    <IconButton
      icon={icon}
      iconSize={13}
      label={label}
      tooltip={{ direction: "right" }}
      onClick={(event: MouseEvent) => {
        event.stopPropagation();
        void act(filePath);
        onActed();
      }}
    />
  );

  return (
    <div
      className={styles.row}
      data-selected={isSelected || undefined}
      data-complete={isComplete || undefined}
    >
      <button
        type="button"
        className={styles.file}
        title={filePath}
        aria-current={isSelected}
        aria-label={
          isComplete
            ? t("chat:reviewChangesSidePanel.fileAccepted", { name })
            : t("chat:reviewChangesSidePanel.fileCounts", { name, added, removed })
        }
        onClick={() => props.onSelectPath(filePath)}
      >
        {isComplete && <CheckIcon size={13} className={styles.check} />}
        <span className={styles.name}>{name}</span>
        {!isComplete && (
          <span className={styles.counts}>
            <span className={styles.added}>+{added}</span>
            <span className={styles.removed}>-{removed}</span>
          </span>
        )}
      </button>
      <div className={styles.actions}>
        {isComplete ? (
          action(UndoIcon, t("chat:review.undoAccept"), props.onUndoFile)
        ) : (
          <>
            {action(UndoIcon, t("chat:review.revertFile"), props.onRevertFile)}
            {action(CheckIcon, t("chat:review.acceptFile"), props.onAcceptFile)}
          </>
        )}
      </div>
    </div>
  );
}
