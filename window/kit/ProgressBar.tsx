import styles from "./ProgressBar.module.css";

interface ProgressBarProps {
  /** the accessible name, or `null` to hide the bar from screen readers */
  label: string | null;
  /** without it the bar is full and pulses, for work of unknown length */
  percent?: number;
  /** the work is paused */
  isMuted?: boolean;
  /** the part of the bar across which a light moves, to show that the work continues */
  sweep?: "track" | "fill" | "rest";
  /** can set the position, `--bar-height`, `--bar-track`, `--bar-fill` and `--bar-motion` */
  className?: string;
}

export function ProgressBar({ label, percent, isMuted, sweep, className = "" }: ProgressBarProps) {
  const filled = Math.max(0, Math.min(100, percent ?? 100));
  return (
    <div
      role="progressbar"
      aria-label={label ?? undefined}
      aria-hidden={label === null || undefined}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent === undefined ? undefined : Math.round(filled)}
      className={`${styles.track} ${className}`}
      data-muted={isMuted || undefined}
      data-sweep={sweep}
    >
      <div className={styles.fill} style={{ width: `${filled.toFixed(1)}%` }} />
    </div>
  );
}
