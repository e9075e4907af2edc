import type { StreamBlock } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import type { BlockList } from "./blockList";

/** Some providers send the last words of a thought after the answer has begun. */
const LATE_WORDS_LIMIT = 200;
const LATE_WORDS_WINDOW = 512;
const GOES_ON = /^(\p{Ll}|[.,;:)\]}…]|$)/u;

/** The model's thoughts among a reply's blocks. */
export class ReasoningTrack {
  private open: { block: StreamBlock; startedAt: number } | undefined;
  /** the thought before the current text, which late words can still join */
  private closed: { block: StreamBlock; lateChars: number; textSince: number } | undefined;

  constructor(
    private readonly blocks: BlockList,
    private readonly modelType: string | undefined,
  ) {}

  /** Adds the text to a thought that has already ended, if it belongs there. Returns whether it did. */
  joinLateWords(text: string): boolean {
    const { closed } = this;
    if (this.open || !closed || closed.lateChars + text.length >= LATE_WORDS_LIMIT) return false;
    if (!GOES_ON.test(text.trimStart())) return false;
    closed.lateChars += text.length;
    closed.block = this.extend(closed.block, text);
    logger.warn(
      LogCategory.CHAT,
      "[CodeEditsStreamProcessor] Re-joined misordered reasoning tail ({} chars) to sealed block",
      text.length,
    );
    return true;
  }

  add(text: string): void {
    this.closed = undefined;
    if (this.open) {
      this.open.block = this.extend(this.open.block, text);
      return;
    }
    const data = { isStreaming: true, reasoningTime: 0, modelType: this.modelType };
    const block = this.blocks.add({ type: "reasoning", content: text, data });
    this.open = { block, startedAt: Date.now() };
  }

  /** The answer's text ends a thought, but late words can still join it. */
  endByText(length: number): void {
    if (this.open) this.closed = { block: this.close(this.open), lateChars: 0, textSince: 0 };
    else if (this.closed) this.closed.textSince += length;
    if (this.closed && this.closed.textSince > LATE_WORDS_WINDOW) this.closed = undefined;
  }

  end(): void {
    if (this.open) this.close(this.open);
    this.closed = undefined;
  }

  private close({ block, startedAt }: { block: StreamBlock; startedAt: number }): StreamBlock {
    this.open = undefined;
    const reasoningTime = Math.ceil((Date.now() - startedAt) / 1000);
    const data = { ...block.data, isStreaming: false, reasoningTime };
    return this.blocks.replace(block, { type: "reasoning", content: block.content ?? "", data });
  }

  private extend(block: StreamBlock, text: string): StreamBlock {
    const { content = "", data } = block as Extract<StreamBlock, { type: "reasoning" }>;
    return this.blocks.replace(block, { type: "reasoning", content: content + text, data });
  }
}
