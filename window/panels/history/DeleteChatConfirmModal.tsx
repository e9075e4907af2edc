import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";

interface DeleteChatConfirmModalProps {
  isOpen: boolean;
  onClose: () => void;
  onConfirm: () => void;
}

export function DeleteChatConfirmModal({ isOpen, onClose, onConfirm }: DeleteChatConfirmModalProps) {
  const { t } = useTranslation();
  const confirm = () => {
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
        {t("chat:deleteModal.message")}
      </ConfirmModal>
    )
  );
}
