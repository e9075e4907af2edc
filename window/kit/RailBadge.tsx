import styles from "./RailBadge.module.css";

/** A number on a button of the rail, the column of buttons at the window's left edge. Zero isn't shown. */
export const RailBadge = ({ count, max = 99, testId }: { count: number; max?: number; testId?: string }) =>
  count > 0 && (
    <span className={styles.badge} data-testid={testId}>
      {count > max ? `${max}+` : count}
    </span>
  );

/** Marks a rail button as new. */
export const RailDot = ({ testId }: { testId?: string }) => (
  <span className={styles.dot} data-testid={testId} />
);
