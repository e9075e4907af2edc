/*
 * Lays out a heading, the caller's own text, a button that sends the verification e-mail again and
 * a way back. The sending, the pause and the confirmation come from `useResend`; this component
 * only renders them.
 */
import type { ReactNode } from "react";
import { useTranslation } from "../../i18n";
import styles from "./AuthGate.module.css";
import { AuthSuccessMessage, LinkButton } from "./formParts";
import { useResend } from "./useResend";

interface VerificationPromptProps {
  /**
   * Where the e-mail is sent again. If it's blank, the resend button does nothing.
   */
  email: string;
  title: string;
  subtitle?: string;
  /**
   * Shown between the heading and the confirmation of a resend.
   */
  children: ReactNode;
  backLabel: string;
  onBack: () => void;
}

/** Asks the user to open the link in the verification e-mail, and can send it again. */
export function VerificationPrompt({
  email,
  title,
  subtitle,
  children,
  backLabel,
  onBack,
}: VerificationPromptProps) {
  const { t } = useTranslation();
  // After a successful resend, `cooldown` runs from 10 down to 0, one per second. The button is
  // disabled and shows the seconds until it reaches 0.
  const { cooldown, message, resend } = useResend(email);
  return (
    <>
      <h1 className={styles.title}>{title}</h1>
      {subtitle && <p className={styles.hint}>{subtitle}</p>}
      {children}
      {message && <AuthSuccessMessage message={message} />}
      <p className={styles.line}>
        <LinkButton disabled={cooldown > 0} onClick={() => void resend()}>
          {cooldown > 0
            ? t("common:authGate.resendVerificationCooldown", { seconds: cooldown })
            : t("common:auth.resendVerification")}
        </LinkButton>
      </p>
      <p className={styles.line}>
        <LinkButton onClick={onBack}>{backLabel}</LinkButton>
      </p>
    </>
  );
}
