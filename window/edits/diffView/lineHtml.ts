import { escapeMarkupAttribute } from "../../../contract";
import type { Range } from "./markWords";

/** A piece of a line and the class that colours it. */
export type Token = readonly [text: string, type: string];

const span = (text: string, type: string, isMarked: boolean): string => {
  const classes = `${type ? `token ${type}` : ""}${isMarked ? " marked" : ""}`.trim();
  return classes
    ? `<span class="${classes}">${escapeMarkupAttribute(text)}</span>`
    : escapeMarkupAttribute(text);
};

export function lineHtml(
  text: string,
  tokens: readonly Token[] = [[text, ""]],
  marks: readonly Range[] = [],
): string {
  let html = "";
  let place = 0;
  for (const [piece, type] of tokens) {
    const end = place + piece.length;
    const cuts = marks.flat().filter((cut) => cut > place && cut < end);
    let from = place;
    for (const to of [...cuts, end]) {
      const isMarked = marks.some(([start, stop]) => from >= start && to <= stop);
      html += span(text.slice(from, to), type, isMarked);
      from = to;
    }
    place = end;
  }
  return html;
}
