import { escapeMarkupAttribute } from "../../../contract";
import type { Range } from "./markWords";

/** A piece of a line and the class that colours it. */
export type Token = readonly [text: string, type: string];

/** Matches a photo or another file that stands in the text as letters, for example in a web page. */
const ENCODED_FILE = /[\w+/=-]{1000,}/g;
/** Shortens what nobody can read. Otherwise, a photo would fill hundreds of screens. */
export const readablePart = (text: string): string =>
  text.replace(ENCODED_FILE, (code) => `${code.slice(0, 40)}…`);

const span = (text: string, type: string, isMarked: boolean): string => {
  const classes = `${type ? `token ${type}` : ""}${isMarked ? " marked" : ""}`.trim();
  const shown = escapeMarkupAttribute(readablePart(text));
  return classes ? `<span class="${classes}">${shown}</span>` : shown;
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
