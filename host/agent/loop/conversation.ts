import type { ContentBlock } from "../../../contract";
import type { ModelMessage } from "../../models/modelCall";
import { messageTokens } from "./tokenSize";

export type ToolUse = Extract<ContentBlock, { type: "tool_use" }>;
export type ToolResultBlock = Extract<ContentBlock, { type: "tool_result" }>;

/** The tokens of an empty list of tools. */
const NO_TOOLS = 1;

/** A run's messages and their size in tokens. Change messages only with methods, which update the size. */
export class Conversation {
  private size: number;
  /** the size of the context window that the server named when it refused the prompt; null if it named none */
  toldWindow?: number | null;
  /** full tool results, by call id, that were replaced by short notes in `messages` */
  readonly putAside = new Map<string, unknown>();

  constructor(
    readonly messages: ModelMessage[],
    /** tokens of the tools' descriptions and usage instructions, which are sent with every request */
    private overhead: number,
  ) {
    this.size = overhead + messages.reduce((sum, message) => sum + messageTokens(message), 0);
  }

  get tokens(): number {
    return this.size;
  }

  /** The index of the first message that the model hasn't answered yet. */
  get unreadFrom(): number {
    return this.messages.findLastIndex(({ role }) => role === "assistant") + 1;
  }

  /** The size of what can't be shortened: the instructions and the tools. */
  get fixedTokens(): number {
    return this.messages.reduce(
      (sum, message) => sum + (message.role === "system" ? messageTokens(message) : 0),
      this.overhead,
    );
  }

  get hasTools(): boolean {
    return this.overhead > NO_TOOLS;
  }

  setOverhead(tokens: number): void {
    this.size += tokens - this.overhead;
    this.overhead = tokens;
  }

  add(message: ModelMessage): void {
    this.messages.push(message);
    this.size += messageTokens(message);
  }

  /** Replaces the estimated size with the provider's own count. */
  measured(promptTokens: number): void {
    if (promptTokens > 0) this.size = promptTokens;
  }

  replace(index: number, message: ModelMessage): void {
    this.size += messageTokens(message) - messageTokens(this.messages[index]);
    this.messages[index] = message;
  }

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

export const hasResults = (message: ModelMessage): boolean =>
  blocksOf(message).some(({ type }) => type === "tool_result");

/** Marks a message as the request that the model is working on, so that a summary doesn't replace it. */
export const asRequest = (message: ModelMessage): ModelMessage => ({
  ...message,
  content: blocksOf(message).map((block) => ({ ...block, isRequest: true }) as ContentBlock),
});

export const requestsIn = (messages: readonly ModelMessage[]): ContentBlock[] =>
  messages.flatMap(blocksOf).filter((block) => "isRequest" in block && block.isRequest);
