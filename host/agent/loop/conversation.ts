import type { ContentBlock } from "../../../contract";
import type { ModelMessage } from "../../models/modelCall";
import { messageTokens } from "./tokenSize";

export type ToolUse = Extract<ContentBlock, { type: "tool_use" }>;
export type ToolResultBlock = Extract<ContentBlock, { type: "tool_result" }>;

/**
 * The messages of a run and their size. Each round adds to both, so that a round costs the same however
 * long the conversation is. Messages are replaced, never changed: what others made of one stays true.
 */
export class Conversation {
  private size: number;

  constructor(
    readonly messages: ModelMessage[],
    /** what the tools take, which goes with every request */
    private overhead: number,
  ) {
    this.size = overhead + messages.reduce((sum, message) => sum + messageTokens(message), 0);
  }

  get tokens(): number {
    return this.size;
  }

  setOverhead(tokens: number): void {
    this.size += tokens - this.overhead;
    this.overhead = tokens;
  }

  add(message: ModelMessage): void {
    this.messages.push(message);
    this.size += messageTokens(message);
  }

  /** Takes the provider's count for what it was just sent, in place of the estimate. */
  measured(promptTokens: number): void {
    if (promptTokens > 0) this.size = promptTokens;
  }

  replace(index: number, message: ModelMessage): void {
    this.size += messageTokens(message) - messageTokens(this.messages[index]);
    this.messages[index] = message;
  }

  /** Puts one message in the place of several. */
  fold(from: number, to: number, message: ModelMessage): void {
    const folded = this.messages.splice(from, to - from, message);
    this.size += messageTokens(message) - folded.reduce((sum, one) => sum + messageTokens(one), 0);
    this.size = Math.max(this.size, this.overhead);
  }
}

export const blocksOf = ({ content }: ModelMessage): ContentBlock[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : content;

export const withText = (blocks: ContentBlock[], text: string | undefined): ContentBlock[] =>
  text ? [...blocks, { type: "text", text }] : blocks;
