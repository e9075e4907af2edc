import { type AuthState, useAuthStore } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";

type Work = NonNullable<AuthState["pendingRestart"]>["work"];

const RESTART_WORK_KINDS: [kind: keyof Work, text: TextKey][] = [
  ["generations", "common:auth.restartGenerations"],
  ["terminals", "common:auth.restartTerminals"],
  ["backgroundTasks", "common:auth.restartBackgroundTasks"],
  ["unsavedFiles", "common:auth.restartUnsavedFiles"],
];

/** Asks before a change between working with and without an account ends work in progress. */
export function RestartConfirmModal() {
  const { t } = useTranslation();
  const { pendingRestart, confirmPendingRestart, cancelPendingRestart } = useAuthStore();
  if (!pendingRestart) return null;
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
      {RESTART_WORK_KINDS.filter(([kind]) => work[kind] > 0)
        .map(([kind, text]) => t(text, { count: work[kind] }))
        .join(" ")}
    </ConfirmModal>
  );
}
