import { compact } from "./interTurn/compact";
import { getCompactableRangeDetailed } from "./interTurn/compactableRange";
import { formatMessagesForSummary } from "./interTurn/summaryInput";
import { compactIntraTurn } from "./intraTurn/compactIntraTurn";
import { resolveCompactTarget } from "./intraTurn/resolveCompactTarget";

/** Creates summaries. The callers store them. */
export const CompactionService = {
  getCompactableRangeDetailed,
  formatMessagesForSummary,
  resolveCompactTarget,
  compact,
  compactIntraTurn,
};
