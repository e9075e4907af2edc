import type { AcceptedMap, ReviewSnapshotEntry } from "../../../contract";
import { useTranslation } from "../../i18n";
import { countUndecidedLines } from "../review/reviewDecisions";
import styles from "./ReviewFileFigures.module.css";

interface ReviewFileFiguresProps {
  entry: ReviewSnapshotEntry;
  decisions: AcceptedMap;
  isDecided: boolean;
}

export function ReviewFileFigures({ entry, decisions, isDecided }: ReviewFileFiguresProps) {
  const { t } = useTranslation();
  const { added, removed } = countUndecidedLines(entry, decisions);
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
