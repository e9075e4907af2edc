/*
 * Collects an address, an optional name and a password, and signs the user up through the auth
 * store. The view has two states: the form, and, once a sign-up has gone through, a prompt about
 * the verification e-mail. The text in `verificationMessage` decides between them, and nothing
 * here sets it back. Errors live in the auth store, not in this component, so both states show the
 * same `error`.
 */
import { type FormEvent, useState } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import styles from "./AuthGate.module.css";
import { AuthErrorMessage, AuthField, AuthSubmitButton, AuthSuccessMessage, LinkButton } from "./formParts";
import { VerificationPrompt } from "./VerificationPrompt";

/** The bridge adds this prefix to the host's error messages. */
const SIGN_UP_IPC_ERROR_PREFIX = "Error invoking remote method 'auth:signUp': Error: ";

export function SignUpView({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation();
  const { error, clearError, setError, signUp } = useAuthStore();
  const [email, setEmail] = useState("");
  const [name, setName] = useState("");
  const [password, setPassword] = useState("");
  const [isLoading, setLoading] = useState(false);
  const [verificationMessage, setVerificationMessage] = useState<string>();

  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    clearError();
    // Only the address is trimmed. Spaces in a password count, so a password of blanks gets past
    // this check.
    if (!email.trim() || !password) return;
    setLoading(true);
    try {
      // A name of only blanks becomes `undefined`, so it's sent as no name, not as an empty one.
      const { message } = await signUp({ email: email.trim(), password, name: name.trim() || undefined });
      // The fallback also keeps the view working: an empty message would be falsy, and the form
      // would stay on screen after a successful sign-up.
      setVerificationMessage(message || t("common:auth.verificationDefaultMessage"));
    } catch (failure) {
      const text = failure instanceof Error ? failure.message : t("common:auth.signUpFailed");
      // With the prefix, "Error invoking remote method 'auth:signUp': Error: Address in use" is
      // shown as "Address in use". Any other text is shown whole.
      setError(
        text.startsWith(SIGN_UP_IPC_ERROR_PREFIX) ? text.slice(SIGN_UP_IPC_ERROR_PREFIX.length) : text,
      );
    }
    // Reached after success and failure alike, since the catch block neither returns nor throws.
    setLoading(false);
  };

  if (verificationMessage)
    return (
      <>
        <AuthErrorMessage message={error} />
        <VerificationPrompt
          email={email}
          title={t("common:auth.createAccount")}
          subtitle={t("common:auth.signUpWithEmail")}
          backLabel={t("common:buttons.signIn")}
          onBack={onBack}
        >
          <AuthSuccessMessage message={verificationMessage} />
        </VerificationPrompt>
      </>
    );
  return (
    <>
      <AuthErrorMessage message={error} />
      <form onSubmit={submit}>
        <AuthField
          id="auth-gate-signup-email"
          type="email"
          label={t("common:labels.email")}
          placeholder={t("common:labels.email")}
          autoComplete="email"
          required
          value={email}
          onChange={setEmail}
        />
        <AuthField
          id="auth-gate-signup-name"
          label={t("common:auth.nameOptional")}
          placeholder={t("common:auth.nameOptional")}
          autoComplete="name"
          value={name}
          onChange={setName}
        />
        <AuthField
          id="auth-gate-signup-password"
          type="password"
          label={t("common:auth.passwordMinChars")}
          placeholder={t("common:auth.passwordMinChars")}
          autoComplete="new-password"
          minLength={8}
          required
          value={password}
          onChange={setPassword}
        />
        <AuthSubmitButton loading={isLoading} loadingLabel={t("common:auth.creatingAccount")}>
          {t("common:auth.createAccount")}
        </AuthSubmitButton>
      </form>
      <p className={styles.line}>
        <LinkButton onClick={onBack}>{t("common:auth.alreadyHaveAccount")}</LinkButton>
      </p>
    </>
  );
}
