import type { CacheMetrics, MessageUsage } from "../../../contract";

/** Identifies the model request and the reply into which its events are written. */
export interface StreamProcessorContext {
  /** the request's id in the stream registry */
  streamJobId: string;
  chatId: string;
  assistantMsgId: string;
  modelType?: "large" | "small";
  turnToken?: string;
}

export interface CompletionStats {
  cost?: number;
  cacheMetrics?: CacheMetrics;
  usage?: MessageUsage;
  usageIsEstimated?: boolean;
}
