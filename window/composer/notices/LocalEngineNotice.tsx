/*
 * Shows one line of status and a start button for a local model, without any state of its own. The
 * reason and the optional crash text select the wording, and a click goes back to the parent
 * through onStart.
 */
import type { UnavailabilityReason } from "../../catalogue";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./LocalEngineNotice.module.css";

interface LocalEngineNoticeProps {
  reason: UnavailabilityReason;
  modelName: string;
  /** the error with which the engine crashed */
  crash?: string;
  onStart(): void;
}

/** Says that the chat's local model has to be started first. */
export function LocalEngineNotice({ reason, modelName: model, crash, onStart }: LocalEngineNoticeProps) {
  const { t } = useTranslation();
  const isStarting = reason === "local_engine_starting";
  // A crash text takes precedence over the reason in the heading and replaces the hint. The button
  // looks at the reason alone, so it stays disabled during a start.
  const state = crash ? "crashed" : isStarting ? "starting" : "stopped";
  return (
    <div role="status" className={styles.notice} data-testid="local-engine-notice">
      <span className={styles.text}>
        <strong>{t(`chat:localEngine.${state}`, { model })}</strong>{" "}
        {crash ?? t(isStarting ? "chat:localEngine.startingHint" : "chat:localEngine.stoppedHint")}
      </span>
      <Button disabled={isStarting} data-testid="local-engine-notice-start" onClick={onStart}>
        {t("chat:localEngine.start")}
      </Button>
    </div>
  );
}
