/*
 * Holds back an action while sign-in is skipped, and offers a button to sign in. The hook
 * remembers the refusal, and the caller renders the notice while the hook reports it as visible.
 */
import { useState } from "react";
import { useAuthStore, useIsSignInSkipped } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, SettingRow } from "../../kit";

/** Phone access needs an account. Without one, the user sees a notice instead. */
export function useSignInRequiredGuard() {
  const isSkipped = useIsSignInSkipped();
  // Never reset: the notice goes away when `isSkipped` turns false. The refused action isn't kept,
  // so the user has to start it again.
  const [wasRefused, setRefused] = useState(false);
  return {
    isNoticeVisible: wasRefused && isSkipped,
    guardEnable: (action: () => unknown): void => void (isSkipped ? setRefused(true) : action()),
  };
}

export function SignInRequiredNotice() {
  const { t } = useTranslation();
  return (
    <SettingRow role="status" data-testid="sign-in-required-notice">
      {t("common:auth.signInToEnableRemote")}
      <Button
        data-testid="sign-in-required-notice-sign-in"
        onClick={() => void useAuthStore.getState().requestSignIn()}
      >
        {t("common:auth.signInAction")}
      </Button>
    </SettingRow>
  );
}
