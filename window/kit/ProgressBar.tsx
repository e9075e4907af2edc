import styles from "./ProgressBar.module.css";

interface ProgressBarProps {
  /** `null` for a bar that is only for the eye */
  label: string | null;
  /** without it the bar is full and pulses: something goes on, and nobody knows for how long */
  percent?: number;
  /** the work rests */
  isMuted?: boolean;
  /** where a light passes, to show that the work goes on */
  sweep?: "track" | "fill" | "rest";
  /** may place it, and set `--bar-height`, `--bar-track`, `--bar-fill` and `--bar-motion` */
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
