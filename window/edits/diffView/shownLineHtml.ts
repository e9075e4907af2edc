/*
 * Draws a line as HTML, whole if it is short enough, otherwise as a window with cut signs where
 * text is left out. An unchanged line without marks shows its beginning.
 */
import styles from "./DiffView.module.css";
import { lineHtml, type Token } from "./lineHtml";
import type { Range } from "./markWords";

const LONGEST_WHOLE = 1000;
const AROUND = 80;
const CUT = `<span class="${styles.cut}">…</span>`;

/** Cuts a very long line to the part around its change. The change itself is never cut. */
export function shownLineHtml(
  text: string,
  tokens: readonly Token[] | undefined,
  marks: readonly Range[] | undefined,
  isUnchanged: boolean,
): string {
  const first = marks?.[0];
  const last = marks?.at(-1);
  if (text.length <= LONGEST_WHOLE || !(isUnchanged || (first && last))) return lineHtml(text, tokens, marks);
  const start = Math.max(0, (first?.[0] ?? 0) - AROUND);
  const end = Math.min(text.length, last ? last[1] + AROUND : LONGEST_WHOLE);
  // Marks count from the start of the shown piece: with a start of 79,920, [80000, 80006] becomes
  // [80, 86]. Tokens describe the whole line, so the piece is drawn without them.
  const shown = marks?.map(([from, to]) => [from - start, to - start] as const);
  const code = lineHtml(text.slice(start, end), undefined, shown);
  return (start > 0 ? CUT : "") + code + (end < text.length ? CUT : "");
}
