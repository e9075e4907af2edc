import type { ApiCompatibility, ModelPreset, ProviderMessage } from "../../contract";

/** One call of a model: messages and tools go in, parts of the answer come out as they arrive. */
export interface ModelCall {
  preset: ModelPreset;
  messages: ProviderMessage[];
  tools: ModelTool[];
  signal: AbortSignal;
  /** absent: the preset's own limit */
  maxOutputTokens?: number;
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
  | { type: "finish"; reason: string; usage: ModelUsage };

export interface ModelUsage {
  /** with the cached ones */
  inputTokens?: number;
  outputTokens?: number;
  cachedInputTokens?: number;
}

/** A failed call. The message is the provider's own words; the agent decides what to do about it. */
export class ModelCallError extends Error {
  constructor(
    message: string,
    readonly details: {
      status?: number;
      /** from the provider's header */
      retryAfterMs?: number;
      /** the connection failed or broke off */
      connectionLost?: boolean;
    } = {},
  ) {
    super(message);
  }
}

/** Throws a ModelCallError; an aborted call ends quietly. */
export type CallModel = (call: ModelCall) => AsyncIterable<ModelPart>;
