import { useMemo } from "react";
import styles from "./LongText.module.css";

const PIECE_LENGTH = 2000;

/** Splits a text into pieces, at line breaks if possible. */
export function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    let end = start + PIECE_LENGTH;
    if (end < text.length) {
      const nextLine = text.lastIndexOf("\n", end - 1) + 1;
      if (nextLine > start) end = nextLine;
      else if (/[\uD800-\uDBFF]/.test(text[end - 1])) end++;
    }
    pieces.push(text.slice(start, end));
    start = end;
  }
  return pieces;
}

/** A text of any length, laid out only near the view. The parent's `white-space` must keep line breaks. */
export function LongText({ children }: { children: string }) {
  const pieces = useMemo(() => piecesOf(children), [children]);
  if (pieces.length < 2) return children;
  return pieces.map((piece, place) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces keep their places
      key={place}
      className={styles.piece}
      style={{ containIntrinsicHeight: `auto ${piece.split("\n").length - 1 || 1}lh` }}
    >
      {piece}
    </div>
  ));
}
