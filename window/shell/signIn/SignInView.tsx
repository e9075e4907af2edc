/*
 * Offers sign-in by password or through a provider, and going on without an account. The attempts
 * run in the auth store, whose isLoggingIn and activeProvider decide which button shows progress
 * and which ones are disabled. While another account is being added, the way to skip sign-in is
 * hidden and a cancel link is shown even before an attempt starts.
 */
import { type FormEvent, useState } from "react";
import { useAuthStore } from "../../core";
import { type TextKey, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./AuthGate.module.css";
import { AuthErrorMessage, AuthField, AuthSubmitButton, LinkButton } from "./formParts";

/**
 * The id is passed to login and compared with activeProvider, so it must be the same value that
 * the store uses. The buttons appear in this order.
 */
const PROVIDERS: { id: string; label: TextKey }[] = [
  { id: "google", label: "common:auth.continueWithGoogle" },
  { id: "github", label: "common:auth.continueWithGitHub" },
  { id: "apple", label: "common:auth.continueWithApple" },
];

interface SignInViewProps {
  /**
   * The address belongs to the parent, which clears it when the page changes. The password is held
   * in this view and is gone once it unmounts.
   */
  email: string;
  onEmailChange: (email: string) => void;
  onForgot: () => void;
  onSignUp: () => void;
}

export function SignInView({ email, onEmailChange, onForgot, onSignUp }: SignInViewProps) {
  const { t } = useTranslation();
  const account = useAuthStore();
  // For the password form, activeProvider is "credentials", which is none of the ids in PROVIDERS,
  // so a password attempt makes only the form's button show progress.
  const { isLoggingIn, activeProvider, isAddingAccount } = account;
  const [password, setPassword] = useState("");

  const submit = (event: FormEvent) => {
    event.preventDefault();
    account.clearError();
    // The address is trimmed, but the password is passed on exactly as typed, because spaces can
    // be part of it. If either is empty, nothing is sent.
    if (email.trim() && password) void account.loginWithCredentials(email.trim(), password);
  };
  // Ends a running attempt first, and only then leaves the adding of an account. For an ordinary
  // sign-in, the first step is enough and the user stays on this page.
  const cancel = async () => {
    await account.cancelLogin();
    if (isAddingAccount) await account.cancelAddAccount();
  };

  return (
    <>
      <AuthErrorMessage message={account.error} />
      <form onSubmit={submit}>
        <AuthField
          id="auth-gate-email"
          type="email"
          label={t("common:labels.email")}
          placeholder={t("common:auth.emailPlaceholder")}
          autoComplete="email"
          required
          value={email}
          onChange={onEmailChange}
        />
        <AuthField
          id="auth-gate-password"
          type="password"
          label={t("common:labels.password")}
          labelRight={<LinkButton onClick={onForgot}>{t("common:auth.forgotPassword_2")}</LinkButton>}
          placeholder={t("common:auth.passwordPlaceholder")}
          autoComplete="current-password"
          required
          value={password}
          onChange={setPassword}
        />
        <AuthSubmitButton loading={isLoggingIn && activeProvider === "credentials"}>
          {t("common:buttons.signIn")}
        </AuthSubmitButton>
      </form>
      <p className={styles.line}>
        {t("common:auth.noAccountPrompt")}{" "}
        <LinkButton onClick={onSignUp}>{t("common:buttons.signUp")}</LinkButton>
      </p>
      <p className={styles.divider}>{t("common:auth.dividerOr")}</p>
      {PROVIDERS.map(({ id, label }) => (
        <Button
          key={id}
          className={styles.wide}
          busy={activeProvider === id}
          disabled={isLoggingIn}
          onClick={() => {
            // Removes the message of an earlier attempt, so that it isn't shown beside the new
            // one.
            account.clearError();
            void account.login(id);
          }}
        >
          {activeProvider === id ? t("common:auth.signingIn") : t(label)}
        </Button>
      ))}
      {(isLoggingIn || isAddingAccount) && (
        <p className={styles.line}>
          <LinkButton onClick={() => void cancel()}>{t("common:buttons.cancel")}</LinkButton>
        </p>
      )}
      {!isAddingAccount && (
        <>
          <Button
            variant="quiet"
            className={styles.wide}
            disabled={isLoggingIn}
            onClick={() => void account.skipSignIn()}
          >
            {t("common:auth.skipSignIn")}
          </Button>
          <p className={styles.hint}>{t("common:auth.skipSignInHint")}</p>
        </>
      )}
    </>
  );
}
