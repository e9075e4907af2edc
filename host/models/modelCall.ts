import type { ApiCompatibility, ModelPreset, ProviderMessage, TransientRetry } from "../../contract";

/** One call of a model: messages and tools go in, parts of the answer come out as they arrive. */
export interface ModelCall {
  preset: ModelPreset;
  /** each message stays the same object in all calls of a run, so results computed from it can be cached */
  messages: ModelMessage[];
  tools: ModelTool[];
  signal: AbortSignal;
  /** for a small task: chats on the same local server go first */
  givesWay?: boolean;
  /** if absent, the preset's own limit counts */
  maxOutputTokens?: number;
}

/**
 * A message of a running tool loop. The content of a tool result is a text, or a list of text, image and
 * file blocks.
 */
export interface ModelMessage extends ProviderMessage {
  /**
   * The `providerState` of an answer's finish part. Only answers of this run have it, since a chat's stored messages
   * don't keep it.
   */
  providerState?: unknown;
}

export interface ModelTool {
  name: string;
  description: string;
  /** a JSON Schema of the arguments */
  parameters: Record<string, unknown>;
}

export type ModelPart =
  | { type: "text" | "reasoning"; text: string }
  | { type: "tool-start"; id: string; name: string }
  /** a piece of the arguments' JSON text */
  | { type: "tool-arguments"; id: string; text: string }
  /** the arguments are complete; `input` is null when they aren't valid JSON */
  | { type: "tool-call"; id: string; name: string; input: Record<string, unknown> | null }
  | { type: "protocol-found"; apiCompatibility: ApiCompatibility }
  | {
      type: "finish";
      /** "stop", "tool-calls", "length", "content-filter", or the provider's own word */
      reason: string;
      usage: ModelUsage;
      /** why the provider declined, in its own words */
      explanation?: string;
      /** what the provider needs back with this answer in the next request, such as signed reasoning */
      providerState?: unknown;
    };

export interface ModelUsage {
  /** all tokens of the prompt, also those from the cache */
  inputTokens?: number;
  outputTokens?: number;
  cachedInputTokens?: number;
  cacheWriteTokens?: number;
  /** in dollars, if the provider reports it */
  cost?: number;
}

/** A failed call. The message is the provider's own words; the agent decides what to do about it. */
export class ModelCallError extends Error {
  constructor(
    message: string,
    readonly details: {
      status?: number;
      /** how long to wait before the next request */
      retryAfterMs?: number;
      /** which quota is used up: a "passing" one is free again within a minute, a "spent" one isn't */
      quota?: "passing" | "spent";
      connectionLost?: boolean;
      /** why another try may succeed, if no status shows it */
      passing?: TransientRetry["kind"];
      /** true if it's unknown whether another try would help */
      isUnclear?: boolean;
    } = {},
  ) {
    super(message);
  }
}

export const isModelGone = (error: unknown): boolean =>
  error instanceof ModelCallError &&
  (error.details.status === 404 ||
    (error.details.status === 400 &&
      /model.{0,60}(not.(exist|found)|decommissioned|deprecated)|(invalid|unknown|not a valid) model/i.test(
        error.message,
      )));

/** Throws a ModelCallError; an aborted call ends quietly. */
export type CallModel = (call: ModelCall) => AsyncIterable<ModelPart>;
