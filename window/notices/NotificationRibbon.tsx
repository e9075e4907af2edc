/*
 * Renders one notice with an icon for its level, the message, a close button and a bar for the
 * time left. It runs no timer: pointer and focus events set a local flag for the styling and call
 * the parent, which has to stop and restart the real countdown.
 */
import { type CSSProperties, useState } from "react";
import { useTranslation } from "../i18n";
import { CheckIcon, CloseIcon, ErrorIcon, InfoIcon } from "../kit";
import styles from "./NotificationRibbon.module.css";
import type { ToastLevel } from "./transientToasts";

interface NotificationRibbonProps {
  level: ToastLevel;
  message: string;
  /**
   * Only sets the CSS variable for the bar, so 4000 becomes "4000ms". It has to match the parent's
   * timer.
   */
  durationMs: number;
  onClose: () => void;
  onPause: () => void;
  onResume: () => void;
}

const marks = { info: <InfoIcon />, success: <CheckIcon />, error: <ErrorIcon /> };

/** A notice with a bar for the remaining time, which stops while the notice is pointed at or focused. */
export function NotificationRibbon({
  level,
  message,
  durationMs,
  onClose,
  onPause,
  onResume,
}: NotificationRibbonProps) {
  const { t } = useTranslation();
  const [isPaused, setPaused] = useState(false);
  // Focus events bubble in React, so focusing the close button inside the notice pauses it too.
  const pause = () => {
    setPaused(true);
    onPause();
  };
  const resume = () => {
    setPaused(false);
    onResume();
  };
  return (
    <div
      role="status"
      className={`${styles.ribbon} ${styles[level]}`}
      data-paused={isPaused || undefined}
      style={{ "--duration": `${durationMs}ms` } as CSSProperties}
      onPointerEnter={pause}
      onPointerLeave={resume}
      onFocus={pause}
      onBlur={resume}
    >
      <span className={styles.icon} aria-hidden="true">
        {marks[level]}
      </span>
      <span className={styles.message}>{message}</span>
      <button
        type="button"
        data-serial-clicks
        className={styles.close}
        aria-label={t("common:buttons.dismiss")}
        title={t("common:buttons.dismiss")}
        onClick={onClose}
      >
        <CloseIcon size={12} />
      </button>
      <span className={styles.timeLeft} />
    </div>
  );
}
