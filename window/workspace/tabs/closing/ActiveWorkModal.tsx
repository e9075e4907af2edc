import { useTranslation } from "../../../i18n";
import { Button, ConfirmModal } from "../../../kit";
import type { ClosingAnswer } from "./closeTabs";

interface ActiveWorkModalProps {
  /** of chats at work */
  count: number;
  onAnswer: (answer: ClosingAnswer) => void;
}

/** Asks before closing tabs ends the work of their chats. */
export function ActiveWorkModal({ count, onAnswer }: ActiveWorkModalProps) {
  const { t } = useTranslation();
  const cancel = () => onAnswer("cancel");
  return (
    <ConfirmModal
      title={t("chat:activeWorkModal.title")}
      onCancel={cancel}
      actions={
        <>
          <Button autoFocus onClick={cancel}>
            {t("common:buttons.cancel")}
          </Button>
          <Button variant="danger" onClick={() => onAnswer("go on")}>
            {t("chat:activeWorkModal.closeTab")}
          </Button>
        </>
      }
    >
      <p>
        {count > 1
          ? t("chat:activeWorkModal.messageMultiple", { activeTabCount: count })
          : t("chat:activeWorkModal.messageSingle")}
      </p>
      <p>{t("chat:activeWorkModal.areYouSure")}</p>
    </ConfirmModal>
  );
}
