/*
 * Shows a success line that names the signed-out address and calls onDismiss after six seconds.
 */
import { useEffect } from "react";
import { useTranslation } from "../../i18n";
import { CheckIcon, InlineResultLine } from "../../kit";
import styles from "./AccountSwitcher.module.css";

interface SignedOutNoticeProps {
  email: string;
  onDismiss: () => void;
}

export function SignedOutNotice({ email, onDismiss }: SignedOutNoticeProps) {
  const { t } = useTranslation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address restarts the timer
  useEffect(() => {
    const timer = setTimeout(onDismiss, 6000);
    // Runs before the effect repeats and on unmount: an address that changes after 4 seconds still
    // gets a full 6000 ms.
    return () => clearTimeout(timer);
  }, [email, onDismiss]);
  return (
    <InlineResultLine tone="success" data-testid="signed-out-notice" className={styles.notice}>
      <CheckIcon size={12} /> {t("settings:account.switcher.signedOutNotice", { email })}
    </InlineResultLine>
  );
}
