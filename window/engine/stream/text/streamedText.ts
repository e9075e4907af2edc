import type { FileBlockData } from "../../../chat";
import { findTextSpans } from "./textSpans";

export type TextPiece =
  | { type: "raw" | "terminal"; content: string }
  | { type: "file"; content: string; isOpen: boolean; data: FileBlockData };

/** A growing text, cut into plain text, commands and files. */
export class StreamedText {
  private text = "";
  /** no tag and no fence has come, so the text needn't be searched */
  private isPlain = true;

  get isEmpty(): boolean {
    return this.text === "";
  }

  /** Only the last piece can change with later text, or be cut into several. */
  append(text: string): TextPiece[] {
    this.isPlain &&= !/<file|```/.test(this.text.slice(-4) + text);
    this.text += text;
    const pieces: TextPiece[] = [];
    const addText = (content: string) => {
      if (/\S/.test(content)) pieces.push({ type: "raw", content });
    };
    let position = 0;
    for (const { start, end, ...piece } of this.isPlain ? [] : findTextSpans(this.text)) {
      addText(this.text.slice(position, start));
      pieces.push(piece);
      position = end;
    }
    addText(position ? this.text.slice(position) : this.text);
    return pieces;
  }
}
