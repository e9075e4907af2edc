import type { ResponseContentItem, StopReason } from "../../../contract";
import { type AwakeTimer, startAwakeTimer } from "../../../contract/awakeTimer";
import { chatStore, type Finalisation, type ToolEvent } from "../../chat";
import { LogCategory, logger } from "../../core";
import { isKeepAliveEvent } from "../../edits";
import { throttleTrailing } from "./throttleTrailing";
import type { CompletionStats, StreamProcessorContext } from "./types";

export interface StreamDelta {
  /** "keep-alive" only tells that the request still runs */
  type: "content" | "reasoning" | "keep-alive";
  text: string;
}

const SHORTEST_PAUSE_MS = 50;
const USUAL_PAUSE_MS = 120;
const DEFAULT_STREAM_TIMEOUT_MS = 300_000;

/**
 * Writes the events of a model request into one reply, and ends a request that has gone silent. It takes
 * events in order and at once; only what ends the reply has to be waited for.
 */
export abstract class BaseStreamProcessor {
  /** deaf to everything that still comes */
  protected isStopped = false;
  private readonly timeoutMs: number;
  private readonly flushLater;
  private watchdog: AwakeTimer | undefined;

  constructor(protected readonly context: StreamProcessorContext) {
    this.timeoutMs = context.timeoutMs ?? DEFAULT_STREAM_TIMEOUT_MS;
    const pause = Math.max(SHORTEST_PAUSE_MS, context.debounceMs ?? USUAL_PAUSE_MS);
    this.flushLater = throttleTrailing(() => void this.flushPartial(), pause);
    this.watch();
  }

  /** Brings the reply up to date. It never rejects. */
  abstract flushPartial(): Promise<void>;
  protected abstract handleDelta(delta: StreamDelta): void;
  protected abstract finalizeSuccess(stats: CompletionStats): Promise<void>;
  protected abstract handleError(error: unknown, stats?: CompletionStats): Promise<void>;
  protected abstract handleAbort(stats?: CompletionStats): Promise<void>;
  protected abstract handleTimeout(): Promise<void>;

  /** Goes on after what the reply already holds. */
  seedFromMessageContent(_segments: readonly ResponseContentItem[]): void {}

  /** Another request goes on with the reply. What continues a cut text joins it without a seam. */
  goOn(_options?: { withinText?: boolean }): void {
    if (!this.isStopped) this.watch();
  }

  /** Takes off what the last words end with, if they do. */
  async cutEnd(_pattern: RegExp): Promise<void> {}

  /** Ends this reply while its turn goes on in another. */
  async handOver(): Promise<void> {
    this.dispose();
  }

  onDelta(delta: StreamDelta): void {
    if (this.isStopped) return;
    this.watch();
    if (isKeepAliveEvent(delta) || !delta.text) return;
    this.handleDelta(delta);
    this.flushSoon();
  }

  onToolEvent(_event: ToolEvent): void {
    if (!this.isStopped) this.watch();
  }

  async onComplete(stats: CompletionStats): Promise<void> {
    if (this.isStopped) return;
    this.rest();
    await this.finalizeSuccess(stats);
  }

  async onError(error: unknown, stats?: CompletionStats): Promise<void> {
    if (this.isStopped) return;
    this.rest();
    await this.handleError(error, stats);
  }

  async onAbort(stats?: CompletionStats): Promise<void> {
    this.dispose();
    await this.handleAbort(stats);
  }

  dispose(): void {
    this.isStopped = true;
    this.rest();
  }

  /** Stops watching for silence until the next request begins. */
  rest(): void {
    this.watchdog?.stop();
    this.watchdog = undefined;
    this.flushLater.cancel();
  }

  protected watch(): void {
    if (this.watchdog) this.watchdog.refresh();
    else if (this.timeoutMs > 0)
      this.watchdog = startAwakeTimer(this.timeoutMs, () => void this.endSilence());
  }

  protected flushSoon(): void {
    this.flushLater.schedule();
  }

  private async endSilence(): Promise<void> {
    const { streamJobId } = this.context;
    this.dispose();
    logger.warn(
      LogCategory.CHAT,
      "[BaseStreamProcessor] Stream watchdog fired (streamJobId={}, timeoutMs={})",
      streamJobId,
      this.timeoutMs,
    );
    try {
      window.hostAPI?.abortLLMRequest(streamJobId)?.catch(logAbortFailure);
    } catch (error) {
      logAbortFailure(error);
    }
    await this.handleTimeout();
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

  /** Ends the chat's turn, which then shows the failure. */
  protected recordErrorState(message: string): void {
    this.endTurn({ hasError: true, lastErrorMessage: message });
  }

  /** A timeout doesn't count as an error, which would keep the chat from waking up. */
  protected recordTimeoutState(message = noOutputMessage(this.timeoutMs)): void {
    this.endTurn({ lastErrorMessage: message });
  }

  private endTurn(patch: { hasError?: boolean; lastErrorMessage: string }): void {
    chatStore.getState().endTurn(this.context.chatId, this.context.turnToken ?? null, patch);
  }
}

const logAbortFailure = (error: unknown): void =>
  logger.error(
    LogCategory.CHAT,
    "[BaseStreamProcessor] Failed to abort LLM request on timeout: {}",
    String(error),
  );

function noOutputMessage(timeoutMs: number): string {
  const seconds = Math.round(timeoutMs / 1000);
  const duration = seconds >= 120 && seconds % 60 === 0 ? `${seconds / 60} minutes` : `${seconds} seconds`;
  return `Response timed out: no output from the model for ${duration}. Try again.`;
}
