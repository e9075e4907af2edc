import styles from "./RailBadge.module.css";

/** A count on the corner of a rail button; nothing for none. */
export const RailBadge = ({ count }: { count: number }) =>
  count > 0 && <span className={styles.badge}>{count > 99 ? "99+" : count}</span>;
