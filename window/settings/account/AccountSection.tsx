import { useEffect } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { SettingContainer, SettingInfo, SettingsButton, SettingTitle } from "../../kit";
import { SignedInAccount } from "./SignedInAccount";

export function AccountSection() {
  const { t } = useTranslation();
  const authState = useAuthStore((state) => state.authState);
  const { refreshAccounts, requestSignIn } = useAuthStore.getState();

  useEffect(() => {
    if (authState === "authenticated") void refreshAccounts();
  }, [authState, refreshAccounts]);

  if (authState !== "authenticated" && authState !== "skipped") return null;
  return (
    <SettingContainer id="setting-account">
      <SettingTitle>{t("settings:account.title")}</SettingTitle>
      {authState === "authenticated" ? (
        <SignedInAccount />
      ) : (
        <>
          <SettingInfo>{t("settings:account.notSignedIn")}</SettingInfo>
          <SettingsButton data-testid="settings-account-sign-in" onClick={() => void requestSignIn()}>
            {t("settings:account.signIn")}
          </SettingsButton>
        </>
      )}
    </SettingContainer>
  );
}
