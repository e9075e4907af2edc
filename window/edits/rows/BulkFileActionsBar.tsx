/*
 * Draws the two buttons that accept or reset all files of a reply at once. The parent supplies the
 * state and does the work. Both buttons are off while such an operation runs, and each is off when
 * it would have nothing left to change.
 */
import { useTranslation } from "../../i18n";
import { CheckIcon, UndoIcon } from "../../kit";
import styles from "./BulkFileActionsBar.module.css";
import type { FileStatusDisplay } from "./useFileStatusDisplay";

interface BulkFileActionsBarProps
  extends Pick<
    FileStatusDisplay,
    "onAcceptAll" | "onUndoAll" | "allChangesAccepted" | "allChangesUnset" | "isBulkOperationRunning"
  > {
  fileCount: number;
}

export function BulkFileActionsBar(props: BulkFileActionsBarProps) {
  const { t } = useTranslation();
  // With a single file, or none, there is nothing to do in bulk, so no bar is drawn.
  if (props.fileCount < 2) return null;
  return (
    <div className={styles.bar}>
      <button
        type="button"
        className={`${styles.button} ${styles.accept}`}
        disabled={props.isBulkOperationRunning || props.allChangesAccepted}
        onClick={() => void props.onAcceptAll()}
      >
        <CheckIcon size={14} />
        {t("chat:fileEdit.acceptAll")}
      </button>
      <button
        type="button"
        className={`${styles.button} ${styles.reset}`}
        disabled={props.isBulkOperationRunning || props.allChangesUnset}
        onClick={() => void props.onUndoAll()}
      >
        <UndoIcon size={14} />
        {t("chat:fileEdit.resetAll")}
      </button>
    </div>
  );
}
