import type { StreamBlock } from "../../../chat";
import { StreamedText, type TextPiece } from "../text/streamedText";
import type { BlockList, NewBlock } from "./blockList";
import type { ProposedFiles } from "./proposedFiles";

/** The answer's text among a reply's blocks: plain text, commands and proposed files. */
export class TextTrack {
  private text = new StreamedText();
  /** how many pieces of the text already have a block */
  private placed = 0;
  private last: { block: StreamBlock; piece: TextPiece } | undefined;
  private startsTurn = false;

  constructor(
    private readonly blocks: BlockList,
    private readonly files: ProposedFiles,
  ) {}

  /** Marks the next text as the first one after a tool's result. */
  markTurnStart(): void {
    this.startsTurn = true;
  }

  add(text: string): void {
    const pieces = this.text.append(text);
    const { last } = this;
    const changed = last && pieces[this.placed - 1];
    if (changed) this.last = { block: this.update(last.block, last.piece, changed), piece: changed };
    for (const piece of pieces.slice(this.placed)) this.last = { block: this.place(piece), piece };
    this.placed = Math.max(this.placed, pieces.length);
  }

  /** Begins a new piece with the next text. A file that is still being written is never split. */
  split(): void {
    if (this.text.isEmpty || isOpenFile(this.last?.piece)) return;
    this.text = new StreamedText();
    this.placed = 0;
    this.last = undefined;
  }

  private place(piece: TextPiece): StreamBlock {
    if (piece.type === "file") {
      const toolCallId = this.files.begin(piece.data);
      if (!piece.isOpen) this.files.end({ ...piece.data, toolCallId }, piece.content);
      return this.blocks.add(toBlock(piece, { toolCallId }));
    }
    const turnStart = piece.type === "raw" && this.startsTurn;
    if (turnStart) this.startsTurn = false;
    return this.blocks.add(toBlock(piece, turnStart ? { turnStart } : {}));
  }

  private update(block: StreamBlock, before: TextPiece, piece: TextPiece): StreamBlock {
    if (piece.type !== "file")
      return this.blocks.replace(block, toBlock(piece, piece.type === "raw" ? block.data : {}));
    const toolCallId =
      before.type === "file" && block.type === "file" ? block.data.toolCallId : this.files.begin(piece.data);
    if (!piece.isOpen && (before.type !== "file" || before.isOpen))
      this.files.end({ ...piece.data, toolCallId }, piece.content);
    return this.blocks.replace(block, toBlock(piece, { toolCallId }));
  }
}

const isOpenFile = (piece: TextPiece | undefined): boolean => piece?.type === "file" && piece.isOpen;

const toBlock = (piece: TextPiece, extra: object = {}): NewBlock =>
  ({
    type: piece.type,
    content: piece.content,
    data: { ...(piece.type === "file" && piece.data), ...extra },
  }) as NewBlock;
