import type { ResponseContentItem, StopReason } from "../../../contract";
import { chatStore, type Finalisation, type ToolEvent } from "../../chat";
import { LogCategory, logger } from "../../core";
import { throttleTrailing } from "./throttleTrailing";
import type { CompletionStats, StreamProcessorContext } from "./types";

export interface StreamDelta {
  type: "content" | "reasoning";
  text: string;
}

const PAUSE_MS = 120;

/**
 * Writes the events of a model request into one reply. Events must come in order. Only the methods that end the reply
 * have to be awaited.
 */
export abstract class BaseStreamProcessor {
  /** whether to ignore all further events */
  protected isStopped = false;
  private readonly flushLater = throttleTrailing(() => void this.flushPartial(), PAUSE_MS);

  constructor(protected readonly context: StreamProcessorContext) {}

  /** Writes the latest text into the reply. It never rejects. */
  abstract flushPartial(): Promise<void>;
  protected abstract handleDelta(delta: StreamDelta): void;
  protected abstract finalizeSuccess(stats: CompletionStats): Promise<void>;
  protected abstract handleError(error: unknown, stats?: CompletionStats): Promise<void>;
  protected abstract handleAbort(stats?: CompletionStats): Promise<void>;

  /** Continues a reply that already has content. */
  seedFromMessageContent(_segments: readonly ResponseContentItem[]): void {}

  /** Called when the model is asked to go on. `_isSameText`: its text was cut off, and the next words belong to it. */
  goOn(_isSameText: boolean): void {}

  /** Removes `_end` from the end of the latest text. */
  takeBack(_end: string): void {}

  /** Ends this reply while its turn continues in another one. */
  async handOver(): Promise<void> {
    this.dispose();
  }

  onDelta(delta: StreamDelta): void {
    if (this.isStopped || !delta.text) return;
    this.handleDelta(delta);
    this.flushSoon();
  }

  onToolEvent(_event: ToolEvent): void {}

  async onComplete(stats: CompletionStats): Promise<void> {
    if (this.isStopped) return;
    this.flushLater.cancel();
    await this.finalizeSuccess(stats);
  }

  async onError(error: unknown, stats?: CompletionStats): Promise<void> {
    if (this.isStopped) return;
    this.flushLater.cancel();
    await this.handleError(error, stats);
  }

  async onAbort(stats?: CompletionStats): Promise<void> {
    this.dispose();
    await this.handleAbort(stats);
  }

  dispose(): void {
    this.isStopped = true;
    this.flushLater.cancel();
  }

  protected flushSoon(): void {
    this.flushLater.schedule();
  }

  protected async finalise(
    stopReason: StopReason,
    stopContext: Finalisation["stopContext"] = {},
    isContinuation?: true,
  ): Promise<void> {
    const { chatId, assistantMsgId } = this.context;
    try {
      await chatStore
        .getState()
        .finalizeAssistantMessage(chatId, assistantMsgId, { stopReason, stopContext, isContinuation });
    } catch (error) {
      logger.error(LogCategory.CHAT, "The reply could not be ended: {}", String(error));
    }
  }

  protected recordErrorState(message: string): void {
    this.endTurn({ hasError: true, lastErrorMessage: message });
  }

  /** Ends the turn without marking it as failed, since an error would keep background tasks from waking the chat. */
  protected recordTimeoutState(message: string): void {
    this.endTurn({ lastErrorMessage: message });
  }

  private endTurn(patch: { hasError?: boolean; lastErrorMessage: string }): void {
    chatStore.getState().endTurn(this.context.chatId, this.context.turnToken ?? null, patch);
  }
}
