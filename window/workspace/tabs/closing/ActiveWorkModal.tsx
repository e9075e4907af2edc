/*
 * Draws one dialog for two questions about work that closing would stop. The kind of the question
 * picks the texts and the number they depend on, and either button answers through the same
 * callback. Cancel has the focus at first, so pressing Enter right away stops nothing.
 */
import { useTranslation } from "../../../i18n";
import { Button, ConfirmModal } from "../../../kit";
import type { ClosingAnswer, ClosingQuestion } from "./closeTabs";

interface ActiveWorkModalProps {
  /**
   * Leaves out the question about unsaved files, which needs a third answer. The kind also tells
   * which number exists: tabCount for a plan, count for chats.
   */
  work: Extract<ClosingQuestion, { kind: "activeWork" | "runningPlan" }>;
  onAnswer: (answer: ClosingAnswer) => void;
}

/** Asks before closed tabs stop running chats or a running plan. */
export function ActiveWorkModal({ work, onAnswer }: ActiveWorkModalProps) {
  const { t } = useTranslation();
  // Also used when the dialog is dismissed, so the one who asked gets an answer then too.
  const cancel = () => onAnswer("cancel");
  const isPlan = work.kind === "runningPlan";
  return (
    <ConfirmModal
      title={t(isPlan ? "chat:activeWorkModal.stopAllTitle" : "chat:activeWorkModal.title")}
      onCancel={cancel}
      actions={
        <>
          <Button autoFocus onClick={cancel}>
            {t("common:buttons.cancel")}
          </Button>
          <Button variant="danger" onClick={() => onAnswer("go on")}>
            {t(isPlan ? "chat:activeWorkModal.stopAllConfirm" : "chat:activeWorkModal.closeTab")}
          </Button>
        </>
      }
    >
      {isPlan ? (
        <p>
          {work.tabCount > 1
            ? t("chat:activeWorkModal.stopAllMessageMultiple", { tabCount: work.tabCount })
            : t("chat:activeWorkModal.stopAllMessageSingle")}
        </p>
      ) : (
        <>
          <p>
            {work.count > 1
              ? t("chat:activeWorkModal.messageMultiple", { activeTabCount: work.count })
              : t("chat:activeWorkModal.messageSingle")}
          </p>
          <p>{t("chat:activeWorkModal.areYouSure")}</p>
        </>
      )}
    </ConfirmModal>
  );
}
