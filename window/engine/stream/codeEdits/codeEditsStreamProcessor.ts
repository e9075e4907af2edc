/*
 * Turns the events of an agent's model request into the ordered blocks of one reply. Text,
 * thoughts, tool calls and proposed files are handled by separate tracks that share one block
 * list, and each write sends that whole list to the chat store. While the reply grows, the blocks
 * are written as they are; a successful end or a handover closes open parts and groups tool calls
 * first. An error or a stop writes them ungrouped and marks unfinished diffs as broken off.
 */
import type { ResponseContentItem, StopReason } from "../../../../contract";
import { withoutChangedLines } from "../../../../contract/withoutChangedLines";
import {
  chatPersistence,
  chatStore,
  type Finalisation,
  payloadToolCallId,
  type ToolEvent,
} from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { fileStateStore } from "../../../edits";
import { BaseStreamProcessor, type StreamDelta } from "../baseStreamProcessor";
import { noteToolEvent } from "../noteToolEvent";
import { failureText, isTimeoutFailure } from "../readFailure";
import type { CompletionStats, StreamProcessorContext } from "../types";
import { BlockList } from "./blockList";
import { groupToolBlocks } from "./groupToolBlocks";
import { ProposedFiles } from "./proposedFiles";
import { ReasoningTrack } from "./reasoningTrack";
import { readStoredBlocks } from "./storedBlocks";
import { TextTrack } from "./textTrack";
import { recordToolFileDiff } from "./toolFileDiffs";
import { ToolTrack } from "./toolTrack";

const UNKNOWN_FAILURE = "An unknown error occurred during code editing.";

/** Writes an agent's work into its reply: text, thoughts, tool calls and edited files, in their order. */
export class CodeEditsStreamProcessor extends BaseStreamProcessor {
  /**
   * Shared by all tracks, so a block's place depends on when it first appeared and not on its
   * kind.
   */
  private readonly blocks = new BlockList();
  private readonly files: ProposedFiles;
  private readonly text: TextTrack;
  private readonly reasoning: ReasoningTrack;
  private readonly tools: ToolTrack;
  /** Whether the model continues a text that was cut. Thoughts that come first then don't split the text. */
  private isWithinText = false;

  constructor(context: StreamProcessorContext) {
    super(context);
    this.files = new ProposedFiles(context);
    this.text = new TextTrack(this.blocks, this.files);
    this.reasoning = new ReasoningTrack(this.blocks, context.modelType);
    this.tools = new ToolTrack(this.blocks, context.modelType);
  }

  override seedFromMessageContent(segments: readonly ResponseContentItem[]): void {
    const stored = readStoredBlocks(segments, this.context.modelType);
    // Without stored blocks the reply is new, and its first text gets no mark as a new turn.
    if (stored.length === 0) return;
    for (const block of stored) this.blocks.add(block);
    this.files.takeOver(this.blocks.all);
    this.text.markTurnStart();
  }

  override goOn(isSameText: boolean): void {
    if (this.isStopped) return;
    // The request before this has ended, so its thought is complete, and calls that were announced
    // but not made won't come any more.
    this.reasoning.end();
    this.tools.discard();
    this.isWithinText = isSameText;
    if (!isSameText) this.text.split();
  }

  /**
   * For example, with the last text "Done. Next" and the end " Next", "Done." remains. Blank
   * blocks are skipped in the search. If the last block with content is a tool call or a file, or
   * doesn't end with these words, nothing changes.
   */
  override takeBack(end: string): void {
    this.reasoning.end();
    this.text.split();
    const last = this.blocks.all.findLast(({ content }) => content?.trim());
    if ((last?.type !== "raw" && last?.type !== "reasoning") || !last.content?.endsWith(end)) return;
    this.blocks.replace(last, { ...last, content: last.content.slice(0, -end.length) });
    this.flushSoon();
  }

  protected handleDelta({ type, text }: StreamDelta): void {
    if (type === "content") {
      this.isWithinText = false;
      // The thought is given the length of the text that follows it, since words that come late
      // may still belong to it.
      this.reasoning.endByText(text.length);
      this.text.add(text);
    } else if (!this.reasoning.joinLateWords(text)) {
      // Text after this thought begins a new block, unless the model is completing a text that was
      // cut.
      if (!this.isWithinText) this.text.split();
      this.reasoning.add(text);
    }
  }

  override onToolEvent(event: ToolEvent): void {
    super.onToolEvent(event);
    // Handled before the id is looked up, since a discard names several calls and would be dropped
    // below for lacking a `toolCallId`.
    if (event.type === "discard") return this.discardCalls(event.payload.toolCallIds);
    const { type, payload } = event;
    const id = payloadToolCallId(payload);
    // Only a new call ends the thought and the text. Arguments, output and results can arrive for
    // a call that already has its place.
    if (type === "start" || type === "call") {
      this.reasoning.end();
      this.text.split();
    }
    if (!id) {
      const name = payload.name ?? "unknown";
      return logger.warn(
        LogCategory.CHAT,
        "[CodeEdits] Dropping tool event with no toolCallId (type={} name={})",
        type,
        name,
      );
    }
    noteToolEvent(this.context.streamJobId, event);
    if (type === "arg_update") this.tools.setArgument(id, payload);
    else if (type === "delta") this.addOutput(id, payload.delta);
    else if (type === "result") {
      this.tools.finish(id, payload);
      // What the model writes after a result belongs to its next round.
      this.text.markTurnStart();
    } else this.tools.put(type, id, withoutChangedLines(payload));
    // Comes after the call's own block was put in the list, so that the edited file stands below
    // the call.
    if (type === "call") {
      const file = recordToolFileDiff(this.context, id, payload);
      if (file) this.blocks.add(file);
    }
    // Arguments and output come in many small pieces and share the throttled flush. An
    // announcement is shown at once, and a call or result is also stored.
    if (type === "arg_update" || type === "delta") this.flushSoon();
    else if (type === "start") void this.flushPartial();
    else void this.storeNow();
  }

  /** Stores the reply at once, for example when a tool call begins or ends. */
  private async storeNow(): Promise<void> {
    await this.flushPartial();
    await chatPersistence.settleWrites(this.context.chatId);
  }

  /**
   * Output of other kinds, or without a text chunk, is ignored.
   */
  private addOutput(id: string, delta: ToolEvent["payload"]["delta"]): void {
    const chunk = delta?.type === "partial" ? delta.payload?.chunk : undefined;
    if (typeof chunk === "string") this.tools.addOutput(id, chunk);
  }

  /** The store must drop the calls before the next write, which would otherwise keep their announced edits. */
  private discardCalls(toolCallIds: unknown): void {
    const ids = Array.isArray(toolCallIds) ? toolCallIds.filter((id) => typeof id === "string") : [];
    if (ids.length === 0) return;
    this.tools.discard(ids);
    const { chatId, assistantMsgId } = this.context;
    chatStore
      .getState()
      .discardProvisionalToolCalls(chatId, assistantMsgId, ids)
      .then(() => this.flushPartial())
      .catch((error) => logFailure("toolCallDiscard failed", error));
  }

  async flushPartial(): Promise<void> {
    await this.write(this.blocks.all);
  }

  private async write(blocks: Parameters<typeof groupToolBlocks>[0]): Promise<void> {
    const { chatId, assistantMsgId } = this.context;
    try {
      // Passes a copy, because the block list changes its array in place while the store may still
      // hold it.
      await chatStore.getState().updateMessageMainResponse(chatId, assistantMsgId, [], [...blocks]);
    } catch (error) {
      logFailure("flushPartial error", error);
    }
  }

  override async handOver(): Promise<void> {
    // Comes first, so that a flush still waiting can't overwrite the grouped blocks with ungrouped
    // ones.
    this.dispose();
    this.endParts();
    await this.write(groupToolBlocks(this.blocks.all));
    await this.finalise("response_finish", {}, true);
  }

  protected async finalizeSuccess(stats: CompletionStats): Promise<void> {
    this.endParts();
    const { chatId, assistantMsgId } = this.context;
    const { updateChatState, discardEmptyAssistantMessage } = chatStore.getState();
    updateChatState({ hasError: false }, chatId);
    if (this.isEmpty) {
      const { cost, usage } = stats;
      const { promptTokens, completionTokens } = usage ?? {};
      // The reply goes away, but the request was still paid for, so its cost and tokens are handed
      // to the store. If the store doesn't discard the reply, it is ended like any other.
      const discarded = { cost, promptTokens, completionTokens };
      if (await discardEmptyAssistantMessage(chatId, assistantMsgId, discarded)) return;
    }
    await this.write(groupToolBlocks(this.blocks.all));
    await this.finalise("response_finish", stats);
  }

  private endParts(): void {
    this.reasoning.end();
    this.files.endAll(this.blocks.all);
  }

  /**
   * Blank text and thoughts count as nothing, while a single tool call or file makes the reply
   * worth keeping. A list without blocks is empty too.
   */
  private get isEmpty(): boolean {
    return this.blocks.all.every(
      ({ type, content }) => (type === "raw" || type === "reasoning") && !content?.trim(),
    );
  }

  protected async handleError(error: unknown, stats: CompletionStats = {}): Promise<void> {
    const text = failureText(error, UNKNOWN_FAILURE);
    await this.breakOff("error", { ...stats, error: text }, () =>
      isTimeoutFailure(error, text) ? this.recordTimeoutState(text) : this.recordErrorState(text),
    );
  }

  protected handleAbort(stats?: CompletionStats): Promise<void> {
    return this.breakOff("user_stop", stats);
  }

  /**
   * The blocks are written before the reply is ended, so that the partial answer is kept. `record`
   * ends the turn in the chat state after an error; for a stop by the user it does nothing.
   */
  private async breakOff(
    stopReason: StopReason,
    stopContext: Finalisation["stopContext"] = {},
    record = () => {},
  ): Promise<void> {
    this.reasoning.end();
    await this.write(this.blocks.all);
    record();
    await this.finalise(stopReason, stopContext);
    this.endUnfinishedDiffs();
  }

  private endUnfinishedDiffs(): void {
    const { chatId, assistantMsgId } = this.context;
    const { getDiffStateByMessage, updateFileDiffState } = fileStateStore.getState();
    // Diffs that already reached another status, such as "done", keep it.
    for (const { diffId, status } of getDiffStateByMessage(chatId, assistantMsgId)?.fileDiffs ?? [])
      if (status === "streaming" || status === "merging") updateFileDiffState(diffId, "early-exit");
  }
}

const logFailure = (what: string, error: unknown): void =>
  logger.error(LogCategory.CHAT, `[CodeEdits] ${what}: {}`, String(error));
