import { useTranslation } from "../../i18n";
import { Tooltip, UndoIcon } from "../../kit";
import { namesOfReverts, type UndoableFile } from "../review/lastAction";
import { DiffNeutral } from "./ReviewActionButtons";

interface ReviewHeaderUndoProps {
  files: readonly UndoableFile[];
  isUndoing: boolean;
  onUndo(): void;
}

export function ReviewHeaderUndo({ files, isUndoing, onUndo }: ReviewHeaderUndoProps) {
  const { t } = useTranslation();
  const names = namesOfReverts(files);
  return (
    <div data-testid="review-header-undo-stats">
      <Tooltip
        content={names ? t("chat:review.undoRevert", { names }) : t("chat:review.undoLastChange_2")}
        direction="bottom"
        alignment="start"
      >
        <DiffNeutral disabled={isUndoing} onClick={onUndo}>
          <UndoIcon size={12} />
          {t("chat:fileEdit.undo")}
        </DiffNeutral>
      </Tooltip>
    </div>
  );
}
