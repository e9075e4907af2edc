import type { FileBlockData } from "../../../chat";
import { findFileSpans } from "./fileSpans";

export type TextPiece =
  { type: "raw"; content: string } | { type: "file"; content: string; isOpen: boolean; data: FileBlockData };

/** Splits a growing text into plain text and the files that it proposes. */
export class StreamedText {
  private text = "";
  /** the last characters, since a tag can arrive in two parts */
  private seam = "";
  private isBlank = true;
  /** whether no file tag has come yet, so that the text needn't be searched for files */
  private isPlain = true;

  get isEmpty(): boolean {
    return this.text === "";
  }

  /** Returns all pieces. Later text can only change or split the last one. */
  append(text: string): TextPiece[] {
    const end = this.seam + text;
    this.seam = end.slice(-4);
    this.text += text;
    this.isBlank &&= !/\S/.test(text);
    this.isPlain &&= !/<file/.test(end);
    if (this.isPlain) return this.isBlank ? [] : [{ type: "raw", content: this.text }];
    return cut(this.text);
  }
}

function cut(text: string): TextPiece[] {
  const pieces: TextPiece[] = [];
  const addText = (content: string) => {
    if (/\S/.test(content)) pieces.push({ type: "raw", content });
  };
  let position = 0;
  for (const { start, end, ...piece } of findFileSpans(text)) {
    addText(text.slice(position, start));
    pieces.push(piece);
    position = end;
  }
  addText(text.slice(position));
  return pieces;
}
