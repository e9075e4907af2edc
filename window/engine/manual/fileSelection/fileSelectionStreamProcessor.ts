/*
 * Turns the helper model's streamed answer into the thoughts and the file list of a chat message.
 * Each delta goes both into the raw text and into the thought segments. Partial flushes store the
 * thoughts alone, while success, error and abort also read the files from the raw text. An error
 * or abort stores its result first and finalises the reply afterwards.
 */
import { chatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { BaseStreamProcessor, type StreamDelta } from "../../stream/baseStreamProcessor";
import { failureText } from "../../stream/readFailure";
import type { CompletionStats, StreamProcessorContext } from "../../stream/types";
import { readSelectedFiles } from "./readSelectedFiles";
import { ThoughtSegments } from "./thoughtSegments";

/** Shows the helper model's thoughts in the reply, then selects the files that it names. */
export class FileSelectionStreamProcessor extends BaseStreamProcessor {
  private text = "";
  private readonly thoughts = new ThoughtSegments();

  constructor(
    context: StreamProcessorContext,
    private readonly projectPath: string,
    private readonly modelName: string,
  ) {
    super(context);
  }

  protected handleDelta({ text }: StreamDelta): void {
    // The raw text is kept as well because the segments drop the lines with paths, from which the
    // files are read at the end.
    this.text += text;
    this.thoughts.add(text);
  }

  /**
   * No files are passed here, since the answer may still be growing and its last lines decide
   * which bare paths count.
   */
  flushPartial(): Promise<void> {
    return this.write();
  }

  protected finalizeSuccess(): Promise<void> {
    return this.write(readSelectedFiles(this.text, this.projectPath), this.modelName);
  }

  protected async handleError(error: unknown, stats?: CompletionStats): Promise<void> {
    const text = failureText(error, "An unknown error occurred during file selection.");
    // Files named before the failure are still stored.
    await this.finalizeSuccess();
    this.recordErrorState(text);
    await this.finalise("error", { ...stats, error: text });
  }

  protected async handleAbort(): Promise<void> {
    await this.finalizeSuccess();
    await this.finalise("user_stop");
  }

  /**
   * A storage error is logged and not rethrown, so the error and abort handlers still go on to
   * finalise the reply.
   */
  private async write(files?: string[], modelName?: string): Promise<void> {
    const { chatId, assistantMsgId } = this.context;
    try {
      const { updateMessageFileSelect } = chatStore.getState();
      await updateMessageFileSelect(chatId, assistantMsgId, this.thoughts.all, files, modelName);
    } catch (error) {
      logger.error(LogCategory.CHAT, "The chosen files could not be stored: {}", String(error));
    }
  }
}
