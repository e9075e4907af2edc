import type { CacheMetrics, MessageUsage } from "../../../contract";

/** The model request whose events a processor writes, and the reply that it writes them into. */
export interface StreamProcessorContext {
  /** the request's id, by which the host can end it */
  streamJobId: string;
  chatId: string;
  assistantMsgId: string;
  modelType?: "large" | "small";
  turnToken?: string;
}

/** What a finished request cost. */
export interface CompletionStats {
  cost?: number;
  cacheMetrics?: CacheMetrics;
  usage?: MessageUsage;
  usageIsEstimated?: boolean;
}
