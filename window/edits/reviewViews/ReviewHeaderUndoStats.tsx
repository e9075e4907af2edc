/*
 * Draws an undo button whose label stays the same, while its tooltip names the files that come
 * back, if the caller passes them in `putsBack`.
 */
import { useTranslation } from "../../i18n";
import { Tooltip, UndoIcon } from "../../kit";
import { DiffNeutral } from "./ReviewActionButtons";

interface ReviewHeaderUndoStatsProps {
  accepted: number;
  reverted: number;
  canUndo: boolean;
  undoEnabled?: boolean;
  /** the files that the undo puts back */
  putsBack?: string;
  onUndo(): void;
}

/** Undoes the newest action of a review. */
export function ReviewHeaderUndoStats(props: ReviewHeaderUndoStatsProps) {
  // `canUndo` decides whether there is a button at all, `undoEnabled` only whether it can be
  // clicked. A caller that omits the latter gets a working button.
  const { canUndo, undoEnabled = true, putsBack, onUndo } = props;
  const { t } = useTranslation();
  if (!canUndo) return null;
  return (
    <div data-testid="review-header-undo-stats">
      <Tooltip
        content={
          putsBack ? t("chat:review.undoRevert", { names: putsBack }) : t("chat:review.undoLastChange_2")
        }
        direction="bottom"
        alignment="start"
      >
        <DiffNeutral disabled={!undoEnabled} onClick={onUndo}>
          <UndoIcon size={12} />
          {t("chat:fileEdit.undo")}
        </DiffNeutral>
      </Tooltip>
    </div>
  );
}
