import styles from "./ProgressBar.module.css";

/** Without `percent` it's full and pulses: something goes on, and nobody knows for how long. */
export function ProgressBar({ label, percent }: { label: string; percent?: number }) {
  const value = percent === undefined ? undefined : Math.max(0, Math.min(100, Math.round(percent)));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      className={styles.track}
    >
      <div className={styles.fill} style={{ width: `${value ?? 100}%` }} />
    </div>
  );
}
