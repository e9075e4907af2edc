/*
 * Asks before a chat is deleted and names what is lost with it: the earlier texts of undecided
 * files, and a plan that is executing or interrupted. The owner decides through `isOpen` whether
 * anything is drawn, and supplies the deletion itself. `LostTexts` is mounted only inside the open
 * dialog.
 */
import { useUndecidedFiles } from "../../edits";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { sessionOf } from "../../taskgraph";

interface DeleteChatConfirmModalProps {
  /**
   * May be undefined while the dialog is closed, because the component stays mounted then.
   */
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
  // Confirms before closing, so the owner starts the deletion before it clears the chat it was
  // asked about.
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
        <p>
          <strong>{chatTitle}</strong>
        </p>
        <p>{t("chat:deleteModal.message")}</p>
        <p>{t("chat:deleteModal.files")}</p>
        {chatId && <LostTexts chatId={chatId} />}
        {(plan?.isExecuting || plan?.isInterrupted) && (
          <p>{t("chat:activeWorkModal.stopAllMessageSingle")}</p>
        )}
      </ConfirmModal>
    )
  );
}

/** Names the user's files whose earlier texts are deleted with the chat's review. */
function LostTexts({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  // Files that didn't exist at the baseline have no earlier text to lose, so they aren't named.
  const files = useUndecidedFiles(chatId).filter(({ baselineExisted }) => baselineExisted);
  // `src/a.ts` and `lib/b.ts` are shown as `a.ts, b.ts`. Without such files the whole paragraph is
  // omitted.
  const names = files.map(({ filePath }) => pathBaseName(filePath)).join(", ");
  return names && <p>{t("chat:deleteModal.changes", { names })}</p>;
}
