import type { ChatMessage } from "../../../contract";
import { isCompactMessage } from "../../chat";
import type { BranchSelections } from "../prompt/types";
import { compact } from "./interTurn/compact";
import { activeBranchMessages, getCompactableRangeDetailed } from "./interTurn/compactableRange";
import { buildMechanicalCompact } from "./interTurn/mechanicalCompact";
import { formatMessagesForSummary } from "./interTurn/summaryInput";
import { compactIntraTurn } from "./intraTurn/compactIntraTurn";
import { buildMechanicalIntraTurnSummary } from "./intraTurn/mechanicalIntraTurnSummary";
import { resolveCompactTarget } from "./intraTurn/resolveCompactTarget";

/** The chat ends with a summary: nothing has happened since. */
const isJustCompacted = (messages: readonly ChatMessage[], selections: BranchSelections): boolean => {
  const last = activeBranchMessages(messages, selections).at(-1);
  return last !== undefined && isCompactMessage(last);
};

/** Makes summaries. It stores none: that is for its callers, who know what the chat looked like before. */
export const CompactionService = {
  getCompactableRangeDetailed,
  isJustCompacted,
  formatMessagesForSummary,
  resolveCompactTarget,
  compact,
  buildMechanicalCompact,
  compactIntraTurn,
  buildMechanicalIntraTurnSummary,
};
