import type { EvictionChoice } from "../messages/eviction";

export interface EvictionReport {
  count: number;
  toolCallIds: string[];
  totalEligible: number;
  retained: number;
  totalCandidates: number;
  previouslyEvicted: number;
  protectedCount: number;
}

export interface EvictionSweep {
  count: number;
  toolCallIds: string[];
  messagesProcessed: number;
  eligible: number;
  evicted: number;
  readsEligible: number;
  readsEvicted: number;
}

/** Marks tool results whose content prompts replace by a short stub. Marks are never taken back. */
export interface EvictionActions {
  evictOldestToolResults(
    chatId: string,
    messageId: string,
    options: EvictionChoice & { tailFloor?: { budgetTokens: number } },
  ): Promise<EvictionReport>;
  /** the message id only serves the log: every reply is searched */
  markToolResultsEvicted(
    chatId: string,
    hintMessageId: string,
    toolCallIds: string[],
  ): Promise<{ matched: number; unmatched: string[] }>;
  evictAllPriorCompletedToolResults(
    chatId: string,
    spareMessageId: string,
    keep?: { messageId: string; keepLast: number },
  ): Promise<EvictionSweep>;
}
