/*
 * Asks whether to quit while replies are under way, and leaves the outcome to its two callbacks.
 */
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";

interface QuitConfirmProps {
  /** replies under way */
  count: number;
  onQuit(): void;
  /**
   * Runs for the focused button and for a cancelled dialog, so pressing Enter at once doesn't
   * quit.
   */
  onStay(): void;
}

export function QuitConfirmModal({ count, onQuit, onStay }: QuitConfirmProps) {
  const { t } = useTranslation();
  return (
    <ConfirmModal
      title={t("common:app.switchProjectTitle")}
      onCancel={onStay}
      actions={
        <>
          <Button autoFocus onClick={onStay}>
            {t("common:app.switchProjectStay")}
          </Button>
          <Button variant="danger" onClick={onQuit}>
            {t("common:appMenu.quitAnyway")}
          </Button>
        </>
      }
    >
      {t("common:appMenu.quitBody", { count })}
    </ConfirmModal>
  );
}
