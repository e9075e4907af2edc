import type { LineChanges } from "../diffParts/countDiffLineChanges";
import styles from "./LineCounts.module.css";

/** "+3 -1"; a count of nothing isn't shown. */
export function LineCounts({ added, removed }: LineChanges) {
  if (!added && !removed) return null;
  return (
    <span className={styles.counts}>
      {added > 0 && <span className={styles.added}>+{added}</span>}
      {removed > 0 && <span className={styles.removed}>-{removed}</span>}
    </span>
  );
}
