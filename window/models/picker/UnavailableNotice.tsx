/*
 * Shows the unavailable model's name with a text for the reason. The two states of the local
 * engine are worded here, and other reasons go to getUnavailabilityReasonMessage.
 */
import { getUnavailabilityReasonMessage } from "../../catalogue";
import { useTranslation } from "../../i18n";
import styles from "./UnavailableNotice.module.css";

interface UnavailableNoticeProps {
  modelName: string;
  reason: string | null | undefined;
}

/** Says that another model is used because the chosen one is unavailable. */
export function UnavailableNotice({ modelName, reason }: UnavailableNoticeProps) {
  const { t } = useTranslation();
  // Partial makes a lookup possibly undefined, so an unlisted or missing reason falls through to
  // the general message.
  const texts: Partial<Record<string, string>> = {
    local_engine_stopped: t("chat:modelSelector.reason.localEngineStopped"),
    local_engine_starting: t("chat:modelSelector.reason.localEngineStarting"),
  };
  return (
    <div role="status" className={styles.notice}>
      <strong className={styles.title}>{t("chat:modelSelector.unavailableTitle")}</strong>
      <span className={styles.name}>{modelName}</span>
      <span className={styles.reason}>{texts[reason ?? ""] ?? getUnavailabilityReasonMessage(reason)}</span>
    </div>
  );
}
