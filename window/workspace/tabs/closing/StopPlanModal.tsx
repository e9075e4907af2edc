/*
 * Asks about a running plan and passes on "go on" or "cancel"; the caller does the stopping.
 */
import { useTranslation } from "../../../i18n";
import { Button, ConfirmModal } from "../../../kit";
import type { ClosingAnswer } from "./closeTabs";

/** Asks before closing so many tabs cancels a running plan. */
export function StopPlanModal({
  tabCount,
  onAnswer,
}: {
  /**
   * Only chooses the text: 1 gives the single message, 2 or more the one that names the number.
   */
  tabCount: number;
  onAnswer(answer: ClosingAnswer): void;
}) {
  const { t } = useTranslation();
  // Dismissing the dialog and the Cancel button, which has the focus first, give the same answer.
  const cancel = () => onAnswer("cancel");
  return (
    <ConfirmModal
      title={t("chat:activeWorkModal.stopAllTitle")}
      onCancel={cancel}
      actions={
        <>
          <Button autoFocus onClick={cancel}>
            {t("common:buttons.cancel")}
          </Button>
          <Button variant="danger" onClick={() => onAnswer("go on")}>
            {t("chat:activeWorkModal.stopAllConfirm")}
          </Button>
        </>
      }
    >
      <p>
        {tabCount > 1
          ? t("chat:activeWorkModal.stopAllMessageMultiple", { tabCount })
          : t("chat:activeWorkModal.stopAllMessageSingle")}
      </p>
    </ConfirmModal>
  );
}
