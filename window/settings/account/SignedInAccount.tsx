/*
 * Shows the signed-in account's row with its switcher and a log-out button that first asks for
 * confirmation. Confirming runs logOut, which closes the dialog and signs out through the auth
 * store, then either shows a notice with the signed-out address or queues a transient error.
 */
import { useCallback, useState } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal, SettingRow } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { AccountSwitcher } from "./AccountSwitcher";
import { SignedOutNotice } from "./SignedOutNotice";

export function SignedInAccount() {
  const { t } = useTranslation();
  const [isAsking, setAsking] = useState(false);
  const [signedOutEmail, setSignedOutEmail] = useState<string>();
  // Keeps one identity across renders, because the notice's effect depends on this callback and a
  // new one would restart its timer.
  const forgetSignedOut = useCallback(() => setSignedOutEmail(undefined), []);

  const logOut = async () => {
    setAsking(false);
    const { accounts, signOut } = useAuthStore.getState();
    // Read before signOut, as the active account may differ afterwards. With no active account
    // this is undefined and no notice appears.
    const email = accounts.find(({ isActive }) => isActive)?.email;
    try {
      await signOut();
      setSignedOutEmail(email);
    } catch {
      useNotificationQueueStore.getState().showTransientError(t("settings:account.logoutFailed"));
    }
  };

  return (
    <>
      <SettingRow>
        {t("settings:account.loggedInAs")}
        <AccountSwitcher />
        <Button variant="danger" onClick={() => setAsking(true)}>
          {t("settings:account.logout")}
        </Button>
      </SettingRow>
      {signedOutEmail && <SignedOutNotice email={signedOutEmail} onDismiss={forgetSignedOut} />}
      {isAsking && (
        <ConfirmModal
          title={t("settings:account.confirmLogout")}
          onCancel={() => setAsking(false)}
          actions={
            <>
              <Button autoFocus onClick={() => setAsking(false)}>
                {t("common:buttons.cancel")}
              </Button>
              <Button variant="danger" onClick={logOut}>
                {t("settings:account.logout")}
              </Button>
            </>
          }
        />
      )}
    </>
  );
}
