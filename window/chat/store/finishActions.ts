import type { CacheMetrics, MessageUsage, StopReason, TurnOutcome } from "../../../contract";

export interface Finalisation {
  stopReason: StopReason;
  stopContext?: {
    cost?: number;
    cacheMetrics?: CacheMetrics;
    usage?: Partial<MessageUsage>;
    usageIsEstimated?: boolean;
    error?: string;
  };
  isContinuation?: boolean;
}

export interface DiscardedUsage {
  cost?: number;
  promptTokens?: number;
  completionTokens?: number;
}

export interface FinishActions {
  finalizeAssistantMessage(chatId: string, messageId: string, input: Finalisation): Promise<void>;
  /** removes a reply that holds nothing; false keeps it, for example when its cost would get lost */
  discardEmptyAssistantMessage(chatId: string, messageId: string, usage?: DiscardedUsage): Promise<boolean>;
  /** lays values over a reply that the host has stored already */
  applyCommittedTurnOutcome(chatId: string, messageId: string, outcome: Partial<TurnOutcome>): boolean;
}
