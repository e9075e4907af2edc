/*
 * Clears this window's local storage after a confirmation and then has the app restarted. The step
 * state leads through it: idle shows just the button, asking opens the confirmation, and cleared
 * opens a last dialog whose ways out both call restart.
 */
import { useState } from "react";
import { PROJECT_STORAGE_PREFIX } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal, SettingContainer, SettingInfo, SettingTitle, TrashIcon } from "../../kit";

/** Not deleted, because these can be the only copies: unsaved files, unsent messages and database connections. */
const USERS_OWN = new RegExp(`^${PROJECT_STORAGE_PREFIX}[^:]+:(edited-file:|draft:|dbSettings$)`);

function clearLocalStorage() {
  try {
    // Object.keys returns a finished list, so removing entries inside the loop skips none. For a
    // project, "draft:chat-1" matches USERS_OWN and stays, while "layout" is removed; "dbSettings"
    // must match to its end.
    for (const key of Object.keys(localStorage)) if (!USERS_OWN.test(key)) localStorage.removeItem(key);
  } catch {
    // if storage can't be accessed, there is nothing to clear
  }
}

/** Clears the data that this window stores itself. The host's settings, keys and chats stay. */
export function ClearCacheSection() {
  const { t } = useTranslation();
  const [step, setStep] = useState<"idle" | "asking" | "cleared">("idle");
  // Does nothing where the window has no hostAPI. The step isn't reset, so the last dialog stays
  // open until the restart.
  const restart = () => void window.hostAPI?.restartApp();
  return (
    <SettingContainer id="setting-clear-cache">
      <SettingTitle>{t("settings:clearCache.title")}</SettingTitle>
      <SettingInfo>{t("settings:clearCache.description")}</SettingInfo>
      <Button variant="danger" onClick={() => setStep("asking")}>
        <TrashIcon size={14} />
        {t("settings:clearCache.button")}
      </Button>
      {step === "asking" && (
        <ConfirmModal
          tone="danger"
          title={t("settings:clearCache.title")}
          onCancel={() => setStep("idle")}
          actions={
            <>
              <Button autoFocus onClick={() => setStep("idle")}>
                {t("common:buttons.cancel")}
              </Button>
              <Button
                variant="danger"
                onClick={() => {
                  clearLocalStorage();
                  // Follows the clearing directly, since clearLocalStorage is synchronous. It also
                  // catches storage errors, so this step is reached even then.
                  setStep("cleared");
                }}
              >
                {t("settings:clearCache.button")}
              </Button>
            </>
          }
        >
          {t("settings:clearCache.confirm")}
        </ConfirmModal>
      )}
      {step === "cleared" && (
        <ConfirmModal
          title={t("settings:clearCache.title")}
          onCancel={restart}
          actions={
            <Button variant="primary" autoFocus onClick={restart}>
              {t("common:buttons.ok")}
            </Button>
          }
        >
          {t("settings:clearCache.success")}
        </ConfirmModal>
      )}
    </SettingContainer>
  );
}
