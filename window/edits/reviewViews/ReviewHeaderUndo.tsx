/*
 * Draws the header button that takes back a review's last action. If that action reverted files,
 * the button and its tooltip name them and the tooltip adds the time; otherwise both fall back to
 * general texts.
 */
import { formatDateTime, useTranslation } from "../../i18n";
import { Tooltip, UndoIcon } from "../../kit";
import { namesOfReverts, type UndoableFile } from "../review/lastAction";
import { DiffNeutral } from "./ReviewActionButtons";
import styles from "./ReviewActionButtons.module.css";

interface ReviewHeaderUndoProps {
  files: readonly UndoableFile[];
  isUndoing: boolean;
  onUndo(): void;
}

export function ReviewHeaderUndo({ files, isUndoing, onUndo }: ReviewHeaderUndoProps) {
  const { t } = useTranslation();
  // A reverted file isn't listed any more, and the revert may be days old, so the button itself names the file.
  const names = namesOfReverts(files);
  // Stays falsy when there are no names to show, so the lines below use it to choose between the
  // two wordings.
  const putBack = names && t("chat:review.undoRevert", { names });
  // The time comes from the first file alone, and `files[0]` is read only when there are names.
  const tooltip = putBack ? `${putBack} (${formatDateTime(files[0].at)})` : t("chat:review.undoLastChange_2");
  return (
    <div className={styles.undo} data-testid="review-header-undo-stats">
      <Tooltip content={tooltip} direction="bottom" alignment="start" wrapperStyles={{ minWidth: 0 }}>
        <DiffNeutral disabled={isUndoing} onClick={onUndo}>
          <UndoIcon size={12} />
          <span className={styles.undone}>{putBack || t("chat:fileEdit.undo")}</span>
        </DiffNeutral>
      </Tooltip>
    </div>
  );
}
