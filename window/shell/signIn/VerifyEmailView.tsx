/*
 * Fills the shared verification prompt with the address held in the auth store, and leaves through
 * the store's `returnToSignIn`.
 */
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { VerificationPrompt } from "./VerificationPrompt";

/** Shown to users whose e-mail address isn't verified yet. */
export function VerifyEmailView() {
  const { t } = useTranslation();
  const { email, returnToSignIn } = useAuthStore();
  // Without a stored address the prompt gets an empty one, for which a resend does nothing.
  return (
    <VerificationPrompt
      email={email ?? ""}
      title={t("common:auth.verifyYourEmail")}
      backLabel={t("common:auth.backToSignIn")}
      onBack={returnToSignIn}
    >
      <p>
        {t("common:auth.verificationSentTo")} <strong>{email}</strong>
        {t("common:auth.verificationSentToSuffix")}
      </p>
    </VerificationPrompt>
  );
}
