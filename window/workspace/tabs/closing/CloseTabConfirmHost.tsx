/*
 * Shows the first waiting question of the confirmation store and sends the answer back to it. It
 * also keeps the store's "always" preference up to date, by loading it at the start and after each
 * change of the preferences.
 */
import { useEffect } from "react";
import { getStoreApi } from "../../../core";
import { nameOfKey, useTranslation } from "../../../i18n";
import { keysOf } from "../../../keyboard";
import { Button, ConfirmModal } from "../../../kit";
import { type CloseTabDecision, useCloseTabConfirmStore } from "./closeTabConfirmStore";

/** Asks whether an agent may close the tab of a chat that continues in another chat. */
export function CloseTabConfirmHost() {
  const { t } = useTranslation();
  const { pending, hydrate, resolvePending } = useCloseTabConfirmStore();
  // React gets the result of onStoreChange as the cleanup; without a store API there is nothing to
  // undo.
  useEffect(() => {
    void hydrate();
    // The user may have turned "always" off in another window.
    return getStoreApi()?.onStoreChange(({ key }) => key === "preferences" && void hydrate());
  }, [hydrate]);
  // Must stay below the hooks. They also run while no question is open, so the preference is kept
  // current.
  if (!pending) return null;
  // The token is bound when the question is drawn, so a late click can't answer the question that
  // follows. Dismissing the dialog counts as "keep".
  const answer = (decision: CloseTabDecision) => () => resolvePending(pending.token, decision);
  return (
    <ConfirmModal
      key={pending.token}
      title={t("chat:closeTabConfirm.title")}
      comesByItself
      onCancel={answer("keep")}
      testIds={{ backdrop: "close-tab-backdrop", dialog: "close-tab-confirm-modal" }}
      actions={
        <>
          <Button autoFocus data-testid="close-tab-keep-btn" onClick={answer("keep")}>
            {t("chat:closeTabConfirm.keep")}
          </Button>
          <Button data-testid="close-tab-always-btn" onClick={answer("always")}>
            {t("chat:closeTabConfirm.always")}
          </Button>
          <Button variant="primary" data-testid="close-tab-close-btn" onClick={answer("close")}>
            {t("chat:closeTabConfirm.close")}
          </Button>
        </>
      }
    >
      <p>
        <b>{pending.tabTitle}</b>
      </p>
      <p>{t("chat:closeTabConfirm.body", { keys: keysOf("reopenTab").map(nameOfKey).join("+") })}</p>
    </ConfirmModal>
  );
}
