import type {
  LLMRequestPayload,
  LLMResponseEvent,
  ModelPreset,
  ProviderMessage,
  RateLimitSnapshot,
  RequestUsage,
  RunSummary,
  TransientRetry,
} from "../../../../contract";
import type { ToolEvent } from "../../../chat";

type PassedOn =
  | "projectDir"
  | "toolContext"
  | "chatId"
  | "assistantMsgId"
  | "preparationToken"
  | "benchmarkMode"
  | "disableTools"
  | "disableDAGTools"
  | "utilityRequest"
  | "fileEditingAllowed"
  | "permissionMode"
  | "studioBrief";

export interface LLMRequestOptions extends Partial<Pick<LLMRequestPayload, PassedOn>> {
  modelPreset: ModelPreset | null | undefined;
  /** wins over `prompt` */
  messages?: ProviderMessage[];
  /** one text; what stands before its first "<context>" goes as the system message */
  prompt?: string;
  requestId?: string;
  /** stops the request, which then reports the reason "ABORTED" */
  abortSignal?: AbortSignal;
  /** called at once, after all text that came before the event */
  onToolEvent?(event: ToolEvent): void;
  /** called at the end with the files that the answer lists, if there are any */
  handleFileRequest?(paths: string[], messages: ProviderMessage[], text: string): unknown;
}

export type StreamDelta = NonNullable<LLMResponseEvent["delta"]>;

export interface LLMResult extends RequestUsage {
  text: string;
  reasoning: string;
}

interface TransientRetryNotice extends Omit<TransientRetry, "retryInMs"> {
  /** whole seconds, at least 1 */
  retryIn: number;
}

/** What `onError` gets when the window itself ended the request. */
export interface AbortReason {
  code: "ABORTED";
}

/**
 * A running request. Set the handlers right after `startLLMRequest` has answered; each setter replaces the
 * handler before it. Handlers aren't waited for: who needs text and tool events in one strict order queues them.
 */
export interface LLMStreamHandle {
  /** gets what came in the last 100 ms, neighbours of one kind joined */
  onDelta(consumer: (deltas: StreamDelta[]) => unknown): void;
  /**
   * The whole answer, once the request has ended. It never rejects: without an error handler a failed call
   * looks like an empty answer.
   */
  response(): Promise<LLMResult>;
  /** an error that came before is handed over at once */
  onError(handler: (error: unknown) => unknown): void;
  /** the user's stop; it is no error */
  stopHandler(): void;
  onRateLimitWait(handler: (wait: RateLimitSnapshot, isCountdown: boolean) => void): void;
  onTransientRetry(handler: (retry: TransientRetryNotice) => void): void;
  /** the tokens of the prompt that was answered last */
  onPromptSize(handler: (tokens: number) => void): void;
  /** answers a function that takes the handler away again */
  onContextCompacting(handler: (isActive: boolean) => void): () => void;
  onContextSummarised(handler: (summary: RunSummary) => void): void;
  /** gets whether the next text continues the last one, which was cut off, or is another */
  onTextGoesOn(handler: (isSameText: boolean) => void): void;
  /** gets the end of the last words, which means nothing to anybody */
  onTextTakenBack(handler: (end: string) => void): void;
  onToolResultsEvicted(handler: (evicted: { toolCallIds: string[] }) => void): void;
  onToolCallDiscard(handler: (discarded: { toolCallIds: string[] }) => void): void;
  /** the ids of the messages that the model took; none given means all that were sent into the request */
  onUserInjectionApplied(handler: (injectionIds?: string[]) => void): void;
}
