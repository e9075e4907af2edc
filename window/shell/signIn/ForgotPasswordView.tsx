/*
 * Asks for an e-mail address and requests a reset link for it. On success the host's message takes
 * the place of the form, and on failure the error goes to the auth store, from which it is shown
 * above the form.
 */
import { type FormEvent, useState } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import styles from "./AuthGate.module.css";
import { AuthErrorMessage, AuthField, AuthSubmitButton, AuthSuccessMessage, LinkButton } from "./formParts";

export function ForgotPasswordView({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation();
  const { error, clearError, setError, forgotPassword } = useAuthStore();
  const [email, setEmail] = useState("");
  // As long as this is undefined or empty, the form is shown.
  const [sentMessage, setSentMessage] = useState<string>();

  const submit = async (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    clearError();
    // The field's required attribute is met by spaces in some input types, so the trimmed value is
    // checked here too.
    if (!email.trim()) return;
    try {
      setSentMessage((await forgotPassword(email.trim())).message);
    } catch (failure) {
      // A thrown value that isn't an Error has no dependable message, so a general translated text
      // is used.
      setError(failure instanceof Error ? failure.message : t("common:auth.requestFailed"));
    }
  };

  return (
    <>
      <h1 className={styles.title}>{t("common:auth.forgotPassword")}</h1>
      <p className={styles.hint}>{t("common:auth.forgotPasswordSubtitle")}</p>
      <AuthErrorMessage message={error} />
      {sentMessage ? (
        <AuthSuccessMessage message={sentMessage} />
      ) : (
        <form onSubmit={submit}>
          <AuthField
            id="auth-gate-forgot-email"
            type="email"
            label={t("common:labels.email")}
            autoComplete="email"
            required
            value={email}
            onChange={setEmail}
          />
          <AuthSubmitButton>{t("common:auth.sendResetLink")}</AuthSubmitButton>
        </form>
      )}
      <p className={styles.line}>
        <LinkButton onClick={onBack}>{t("common:auth.backToSignIn")}</LinkButton>
      </p>
    </>
  );
}
