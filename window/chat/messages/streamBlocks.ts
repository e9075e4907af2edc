import type { ToolEventContent, ToolPayload } from "../../../contract";

/**
 * The pieces of a streamed reply, in the order in which they first appeared. The stream processors make
 * them, the chat store turns them into the reply's segments. A block is never changed: a new one takes its
 * place.
 */
export type StreamBlock = { order: number } & (
  | { type: "raw"; content: string; data?: { turnStart?: boolean } }
  | { type: "code"; content: string; data: { language: string } }
  | { type: "terminal"; content: string; data?: object }
  | { type: "file"; content: string; data: FileBlockData }
  | { type: "reasoning"; content: string; data?: ReasoningBlockData }
  | { type: "tool"; content?: string; data: ToolBlockData }
  | { type: "tool_group"; content?: string; data: { tools: ToolBlock[]; toolCount?: number } }
);

export type ToolBlock = Extract<StreamBlock, { type: "tool" }>;

export interface FileBlockData {
  filepath: string;
  description?: string;
  changeExplanation?: string;
  toolCallId?: string;
}

interface ReasoningBlockData {
  reasoningTime?: number;
  isStreaming?: boolean;
  modelUsed?: string;
  modelType?: string;
}

export interface ToolBlockData extends Partial<Omit<ToolEventContent, "payload">> {
  name?: string;
  payload?: ToolPayload;
  modelType?: string;
  /** tool data that arrived without a payload of its own */
  meta?: ToolPayload["meta"];
  callId?: string;
}

/** One event of a running tool call. */
export interface ToolEvent {
  type: "start" | "arg_update" | "call" | "delta" | "result" | "discard";
  payload: ToolPayload;
  synthetic?: boolean;
}
