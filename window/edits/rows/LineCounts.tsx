/*
 * Shows line counts in the form "+3 -1", leaving out a zero side and rendering nothing when both
 * are zero.
 */
import type { LineChanges } from "../diffParts/countDiffLineChanges";
import styles from "./LineCounts.module.css";

export function LineCounts({ added, removed }: LineChanges) {
  if (!added && !removed) return null;
  return (
    <span className={styles.counts}>
      {added > 0 && <span className={styles.added}>+{added}</span>}
      {removed > 0 && <span className={styles.removed}>-{removed}</span>}
    </span>
  );
}
