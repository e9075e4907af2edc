import { useTranslation } from "../../i18n";
import type { AcceptedMap } from "../diffParts/diffParts";
import { reviewDiffStats } from "../review/reviewDecisions";
import styles from "./ReviewFileFigures.module.css";

interface ReviewFileFiguresProps {
  filePath: string;
  oldContent: string;
  newContent: string;
  acceptedMapping: AcceptedMap;
  isDecided: boolean;
}

/** How many lines of a reviewed file are still to be decided. */
export function ReviewFileFigures({
  filePath,
  oldContent,
  newContent,
  acceptedMapping,
  isDecided,
}: ReviewFileFiguresProps) {
  const { t } = useTranslation();
  const { added, removed } = reviewDiffStats(oldContent, newContent, acceptedMapping, filePath);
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
