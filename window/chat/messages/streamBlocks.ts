import type { ToolEventContent, ToolPayload } from "../../../contract";

/**
 * A part of a streamed reply. `order` is the order in which the parts first appeared. The stream processors create
 * the blocks, and the chat store converts them into the reply's segments. Blocks are replaced, never changed.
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
  /** details of the tool event, if it arrived without a payload */
  meta?: ToolPayload["meta"];
  callId?: string;
}

export interface ToolEvent {
  type: "start" | "arg_update" | "call" | "delta" | "result" | "discard";
  payload: ToolPayload;
  synthetic?: boolean;
}
