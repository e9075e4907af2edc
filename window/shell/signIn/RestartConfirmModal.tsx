/*
 * Shows a dialog while the auth store holds a pending restart, and lists the work that it would
 * interrupt. Both buttons answer through the store. Staying has the focus, so pressing Enter at
 * once doesn't discard anything.
 */
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { workTexts } from "../dialogs/workTexts";

/** Asks before switching between working with and without an account, if the restart would interrupt work. */
export function RestartConfirmModal() {
  const { t } = useTranslation();
  const { pendingRestart, confirmPendingRestart, cancelPendingRestart } = useAuthStore();
  if (!pendingRestart) return null;
  // The flag skipped tells the direction: true means going on without an account, false means
  // signing in.
  const { skipped, work } = pendingRestart;
  return (
    <ConfirmModal
      title={skipped ? t("common:auth.restartTitleGuest") : t("common:auth.restartTitleSignIn")}
      onCancel={cancelPendingRestart}
      actions={
        <>
          <Button autoFocus onClick={cancelPendingRestart}>
            {t("common:auth.restartStay")}
          </Button>
          <Button variant="danger" onClick={() => void confirmPendingRestart()}>
            {t("common:auth.restartAnyway")}
          </Button>
        </>
      }
    >
      {workTexts(t, "restart", work)}
    </ConfirmModal>
  );
}
