/*
 * Shows a dot and, until the file is decided, its numbers of added and removed lines.
 */
import { useTranslation } from "../../i18n";
import type { LineChanges } from "../diffParts/countDiffLineChanges";
import styles from "./ReviewFileFigures.module.css";

interface ReviewFileFiguresProps extends LineChanges {
  isDecided: boolean;
}

export function ReviewFileFigures({ added, removed, isDecided }: ReviewFileFiguresProps) {
  const { t } = useTranslation();
  // React would write `false` into a data attribute as text, and a style for `[data-decided]`
  // would still match. `undefined` leaves the attribute out.
  return (
    <span className={styles.figures}>
      <span className={styles.dot} data-decided={isDecided || undefined} />
      {!isDecided && (
        <span
          role="img"
          data-testid="review-diff-file-header-extra"
          aria-label={t("chat:reviewDiffViewer.linesAddedRemoved", { added, removed })}
        >
          <span className={styles.added}>+{added}</span> <span className={styles.removed}>-{removed}</span>
        </span>
      )}
    </span>
  );
}
