import styles from "./RailBadge.module.css";

interface RailBadgeProps {
  count: number;
  max?: number;
  tone?: "error";
  testId?: string;
}

/** A number on a button of the rail, the column of buttons at the window's left edge. Zero isn't shown. */
export const RailBadge = ({ count, max = 99, tone, testId }: RailBadgeProps) =>
  count > 0 && (
    <span className={styles.badge} data-tone={tone} data-testid={testId}>
      {count > max ? `${max}+` : count}
    </span>
  );

/** Marks a rail button as new. */
export const RailDot = ({ testId }: { testId?: string }) => (
  <span className={styles.dot} data-testid={testId} />
);
