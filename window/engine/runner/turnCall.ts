import type {
  AssistantMessageData,
  ModelPreset,
  ProviderMessage,
  ResponseContentItem,
} from "../../../contract";
import { chatStore, streamRegistry } from "../../chat";
import type { LLMResult } from "../../context";
import { LogCategory, logChatDiagnostic, logger } from "../../core";
import type { BaseStreamProcessor } from "../stream/baseStreamProcessor";
import { CodeEditsStreamProcessor } from "../stream/codeEdits/codeEditsStreamProcessor";
import { failureText } from "../stream/readFailure";
import { createDeliveryQueue } from "./deliveryQueue";
import type { LoopConfig, LoopRequest } from "./types";
import { UsageTotals } from "./usageTotals";

/** The state of one turn, which all of its requests share. */
export class TurnCall {
  readonly requestId: string;
  readonly chatId: string;
  readonly turnToken: string | undefined;

  /** all replies of the turn; a message that the user sends into it ends one reply and begins another */
  readonly replyIds: string[];
  processor: BaseStreamProcessor;
  /** whether the model has said or done something, or has taken a new message: the request can't be sent again then */
  hasActed = false;
  readonly usage = new UsageTotals();
  readonly delivery = createDeliveryQueue((error) =>
    logger.error(LogCategory.CHAT, `[${this.config.name}] {}`, failureText(error, "delivery failed")),
  );

  /** the result of the last request */
  result: LLMResult | undefined;
  /** the error that ends the turn, unless the request is sent again */
  failure: { error: unknown } | undefined;

  constructor(
    readonly config: LoopConfig,
    readonly request: LoopRequest,
    /** the turn's model; its image support is turned off if the provider rejects images */
    public preset: ModelPreset,
    readonly messages: ProviderMessage[],
  ) {
    const { sessionId, messageId, additionalContext } = request;
    this.requestId = newLoopId(config.name);
    this.chatId = sessionId;
    this.turnToken =
      additionalContext.preparationToken ??
      chatStore.getState().getChatStateBySession(sessionId)?.turnToken ??
      undefined;
    this.replyIds = [messageId];
    this.processor = this.createProcessor(messageId);
    this.processor.seedFromMessageContent(this.segments);
  }

  get replyId(): string {
    return this.replyIds.at(-1) as string;
  }

  get replyData(): AssistantMessageData | undefined {
    return chatStore.getState().getMessage(this.chatId, this.replyId)?.messageData as
      | AssistantMessageData
      | undefined;
  }

  get segments(): ResponseContentItem[] {
    return this.replyData?.responseContent ?? [];
  }

  /** Whether the user stopped the turn, or something else has ended it. */
  get isStopped(): boolean {
    const current = chatStore.getState().getChatStateBySession(this.chatId)?.turnToken;
    return (
      !streamRegistry.get(this.requestId) || (this.turnToken !== undefined && current !== this.turnToken)
    );
  }

  createProcessor(assistantMsgId: string): BaseStreamProcessor {
    const { requestId: streamJobId, chatId, turnToken } = this;
    const context = { streamJobId, chatId, assistantMsgId, turnToken };
    return (
      this.config.createProcessor?.(context) ??
      new CodeEditsStreamProcessor({ ...context, modelType: "large" })
    );
  }

  fail(error: unknown): void {
    this.failure = { error };
  }

  /** writes to the host's log as well */
  log(text: string): void {
    logChatDiagnostic(`[${this.config.name}] ${text}`);
  }
}

const newLoopId = (name: string): string => {
  const random = Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36)).join("");
  return `${name}-${Date.now()}-${random}`;
};
