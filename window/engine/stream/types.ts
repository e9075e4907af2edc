import type { CacheMetrics, MessageUsage } from "../../../contract";

/** The model request whose events a processor writes, and the reply that it writes them into. */
export interface StreamProcessorContext {
  /** the request's id, by which the host can end it */
  streamJobId: string;
  chatId: string;
  assistantMsgId: string;
  /** how often the reply is written at most; 120 ms unless given */
  debounceMs?: number;
  /** a request that is silent for so long is ended; 0 never ends it */
  timeoutMs?: number;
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
