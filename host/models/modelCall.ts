import type { ApiCompatibility, ModelPreset, ProviderMessage, TransientRetry } from "../../contract";

export interface ModelCall {
  preset: ModelPreset;
  /**
   * The messages of the conversation. If a message was in an earlier call, pass the same object again. The work of
   * converting it for the provider is then not repeated.
   */
  messages: ModelMessage[];
  tools: ModelTool[];
  signal: AbortSignal;
  /** true for a small task, such as writing a title; it waits while a chat uses the same local server */
  givesWay?: boolean;
  /** if absent, the preset's own limit counts */
  maxOutputTokens?: number;
}

export interface ModelMessage extends ProviderMessage {
  /** for an answer of the model: the `providerState` of its "finish" part (see `ModelPart`) */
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
      /** what must be sent back to the provider with this answer, such as signed reasoning */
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

/** A failed call. The message is the provider's own words. */
export class ModelCallError extends Error {
  constructor(
    message: string,
    readonly details: {
      status?: number;
      retryAfterMs?: number;
      /** which quota is used up; a "passing" one is renewed within a minute, and a "spent" one isn't */
      quota?: "passing" | "spent";
      connectionLost?: boolean;
      /** the kind of temporary trouble, after which another try may succeed; missing if `status` already says enough */
      passing?: TransientRetry["kind"];
      /** true if nobody knows whether another try would help */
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

/** Throws a ModelCallError if the call fails. An aborted call ends without an error. */
export type CallModel = (call: ModelCall) => AsyncIterable<ModelPart>;
