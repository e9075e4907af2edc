import { compact } from "./interTurn/compact";
import { getCompactableRangeDetailed } from "./interTurn/compactableRange";
import { buildMechanicalCompact } from "./interTurn/mechanicalCompact";
import { formatMessagesForSummary } from "./interTurn/summaryInput";
import { compactIntraTurn } from "./intraTurn/compactIntraTurn";
import { buildMechanicalIntraTurnSummary } from "./intraTurn/mechanicalIntraTurnSummary";
import { resolveCompactTarget } from "./intraTurn/resolveCompactTarget";

/** Makes summaries. It stores none: that is for its callers, who know what the chat looked like before. */
export const CompactionService = {
  getCompactableRangeDetailed,
  formatMessagesForSummary,
  resolveCompactTarget,
  compact,
  buildMechanicalCompact,
  compactIntraTurn,
  buildMechanicalIntraTurnSummary,
};
