import type { LineChanges } from "../diffParts/countDiffLineChanges";
import styles from "./LineCounts.module.css";

/** Shows "+3 -1". A count of 0 is left out. */
export function LineCounts({ added, removed }: LineChanges) {
  if (!added && !removed) return null;
  return (
    <span className={styles.counts}>
      {added > 0 && <span className={styles.added}>+{added}</span>}
      {removed > 0 && <span className={styles.removed}>-{removed}</span>}
    </span>
  );
}
