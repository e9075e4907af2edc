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
  /** replaces `prompt` */
  messages?: ProviderMessage[];
  /** a single text; the part before its first "<context>" becomes the system message */
  prompt?: string;
  requestId?: string;
  /** stops the request; `onError` receives an `AbortReason` only if the host didn't end the request */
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

/** The error that `onError` receives if the window had to end a stopped request itself. */
export interface AbortReason {
  code: "ABORTED";
}

/**
 * A running request. Set the handlers right after `startLLMRequest` returns. Each setter replaces the previous
 * handler. Handlers aren't awaited, so a caller that needs text and tool events in strict order must queue them.
 */
export interface LLMStreamHandle {
  /** receives the text of the last 100 ms, with consecutive pieces of the same kind joined */
  onDelta(consumer: (deltas: StreamDelta[]) => unknown): void;
  /**
   * Resolves with the whole answer once the request has ended. It never rejects, so without an error handler a failed
   * request looks like an empty answer.
   */
  response(): Promise<LLMResult>;
  /** an error that came earlier is passed on at once */
  onError(handler: (error: unknown) => unknown): void;
  /** stops the request for the user, without an error */
  stopHandler(): void;
  onRateLimitWait(handler: (wait: RateLimitSnapshot, isCountdown: boolean) => void): void;
  onTransientRetry(handler: (retry: TransientRetryNotice) => void): void;
  /** receives the size in tokens of the last prompt */
  onPromptSize(handler: (tokens: number) => void): void;
  /** returns a function that removes the handler */
  onContextCompacting(handler: (isActive: boolean) => void): () => void;
  onContextSummarised(handler: (summary: RunSummary) => void): void;
  /** receives whether the next text continues the last one, which was cut off, or begins a new one */
  onTextGoesOn(handler: (isSameText: boolean) => void): void;
  /** receives the end of the last text, which must be removed, since it's a tool call that the model garbled */
  onTextTakenBack(handler: (end: string) => void): void;
  onToolResultsEvicted(handler: (evicted: { toolCallIds: string[] }) => void): void;
  onToolCallDiscard(handler: (discarded: { toolCallIds: string[] }) => void): void;
  /** receives the ids of the messages that the model has read; undefined means all messages sent to it */
  onUserInjectionApplied(handler: (injectionIds?: string[]) => void): void;
}
