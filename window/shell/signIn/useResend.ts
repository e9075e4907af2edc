import { useEffect, useState } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";

const COOLDOWN_SECONDS = 10;

/**
 * Sends the verification e-mail again, with a pause between attempts. Failures aren't shown, because the user can
 * simply try again.
 */
export function useResend(email: string) {
  const { t } = useTranslation();
  const [cooldown, setCooldown] = useState(0);
  const [message, setMessage] = useState<string>();

  useEffect(() => {
    if (cooldown === 0) return;
    const timer = setTimeout(() => setCooldown(cooldown - 1), 1000);
    return () => clearTimeout(timer);
  }, [cooldown]);

  const resend = async () => {
    if (!email.trim() || cooldown > 0) return;
    try {
      await useAuthStore.getState().resendVerification(email.trim());
    } catch {
      return;
    }
    setCooldown(COOLDOWN_SECONDS);
    setMessage(t("common:auth.verificationResent"));
  };
  return { cooldown, message, resend };
}
