import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { dagActions, sessionOf } from "../../taskgraph";

interface DeleteChatConfirmModalProps {
  chatId: string | undefined;
  /** the title shown in the list */
  chatTitle: string | undefined;
  isOpen: boolean;
  onClose: () => void;
  onConfirm: () => void;
}

export function DeleteChatConfirmModal({
  chatId,
  chatTitle,
  isOpen,
  onClose,
  onConfirm,
}: DeleteChatConfirmModalProps) {
  const { t } = useTranslation();
  const plan = sessionOf(chatId ?? "");
  const endsPlan = plan?.isExecuting || plan?.isInterrupted;
  const confirm = () => {
    // This takes back what the plan has left half done, as when the chat's tab is closed.
    if (endsPlan && chatId) dagActions.cancelDAG(chatId);
    onConfirm();
    onClose();
  };
  return (
    isOpen && (
      <ConfirmModal
        title={t("chat:deleteModal.title")}
        onCancel={onClose}
        actions={
          <>
            <Button autoFocus onClick={onClose}>
              {t("common:buttons.cancel")}
            </Button>
            <Button variant="danger" onClick={confirm}>
              {t("common:buttons.delete")}
            </Button>
          </>
        }
      >
        <p>
          <strong>{chatTitle}</strong>
        </p>
        <p>{t("chat:deleteModal.message")}</p>
        <p>{t("chat:deleteModal.files")}</p>
        {endsPlan && <p>{t("chat:activeWorkModal.stopAllMessageSingle")}</p>}
      </ConfirmModal>
    )
  );
}
