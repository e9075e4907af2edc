/*
 * Lists the three steps to a connected phone and marks each as done, current or still to come. The
 * caller names just the current step; the rest follows from the order of `STEPS`.
 */
import { useTranslation } from "../../i18n";
import { CheckIcon, ComputerIcon } from "../../kit";
import styles from "./dispatch.module.css";

/**
 * The order matters, because a step counts as done if it stands before the current one.
 */
const STEPS = ["on", "reachable", "pick"] as const;

export function StudioDispatchSteps({
  current,
  deviceName,
}: {
  current: (typeof STEPS)[number];
  /**
   * Shown with the step "pick", even while that step is still to come, and left out if unknown.
   */
  deviceName?: string;
}) {
  const { t } = useTranslation();
  return (
    <ol className={styles.steps}>
      {STEPS.map((step, at) => {
        // If "reachable" is current, "on" is done, "reachable" is now and "pick" is later.
        const status = step === current ? "now" : at < STEPS.indexOf(current) ? "done" : "later";
        // The marker holds an icon just for finished steps, so its label tells screen readers the
        // status in all three cases.
        return (
          <li key={step} data-status={status}>
            <span
              role="img"
              className={styles.marker}
              aria-label={t(`common:studio.dispatch.steps.${status}`)}
            >
              {status === "done" && <CheckIcon size={12} />}
            </span>
            <div>
              {t(`common:studio.dispatch.steps.${step}`)}
              {step === "pick" && deviceName && (
                <div className={styles.device}>
                  {t("common:studio.dispatch.steps.itsCalled")}
                  <ComputerIcon />
                  <strong>{deviceName}</strong>
                </div>
              )}
            </div>
          </li>
        );
      })}
    </ol>
  );
}
