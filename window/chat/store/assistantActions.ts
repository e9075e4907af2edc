import type {
  ChatMessage,
  RateLimitSnapshot,
  ReasoningPart,
  ResponseContentItem,
  UserMessageVariant,
} from "../../../contract";
import type { StreamBlock, ToolEvent } from "../messages/streamBlocks";

export interface NewAssistantStub {
  /** the model request that will fill the reply */
  streamJobId: string;
  parentId?: string | null;
  turnToken?: string;
  timestamp?: Date;
  retryMessage?: string;
  isContinuation?: boolean;
  modelLabel?: string;
  /** the text of the parent that this reply answers */
  parentVariantSnapshot?: Pick<UserMessageVariant, "text" | "llmTextOverride" | "images" | "fileAttachments">;
  /** the reply follows a message steered into a running turn */
  continuesTurn?: boolean;
}

/** A reply while it is made. Each update resolves before the host has it; the turn's end waits for that. */
export interface AssistantActions {
  addAssistantStub(chatId: string, input: NewAssistantStub): Promise<ChatMessage>;
  updateMessageMainResponse(
    chatId: string,
    messageId: string,
    reasoningText: ReasoningPart[],
    blocks: StreamBlock[],
  ): Promise<void>;
  _convertParsedContentToMessageContent(blocks: StreamBlock[]): ResponseContentItem[];
  updateMessageToolEvents(chatId: string, messageId: string, events: ToolEvent[]): Promise<void>;
  /** how many segments were removed */
  discardProvisionalToolCalls(chatId: string, messageId: string, toolCallIds: string[]): Promise<number>;
  updateMessageFileSelect(
    chatId: string,
    messageId: string,
    thoughtProcess: string,
    files?: string[],
    modelUsed?: string,
  ): Promise<void>;
  updateMessageExplanationCost(chatId: string, messageId: string, cost: number): Promise<void>;
  setTerminalCommandHasRun(chatId: string, messageId: string, index: number, hasRun: boolean): Promise<void>;
  updateAssistantMessageRateLimitSnapshot(
    chatId: string,
    messageId: string,
    snapshot: RateLimitSnapshot,
  ): Promise<void>;
}
