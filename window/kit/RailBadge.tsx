import styles from "./RailBadge.module.css";

/** A count on the corner of a rail button; nothing for none. */
export const RailBadge = ({ count, testId }: { count: number; testId?: string }) =>
  count > 0 && (
    <span className={styles.badge} data-testid={testId}>
      {count > 99 ? "99+" : count}
    </span>
  );

/** Marks a rail button as new. */
export const RailDot = ({ testId }: { testId?: string }) => (
  <span className={styles.dot} data-testid={testId} />
);
