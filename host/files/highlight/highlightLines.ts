import Prism from "prismjs";
import loadLanguages from "prismjs/components/index.js";
import { escapeMarkup } from "../../../contract";

/** Larger texts are shown plain: colouring them takes longer than anybody waits. */
const LONGEST_TEXT = 500_000;

loadLanguages.silent = true;

/** One HTML text for each line, with the classes of Prism's tokens. An unknown language stays plain. */
export function highlightLines(lines: string[], language: string): string[] {
  const text = lines.map((line) => line.replace(/\r?\n/g, " ")).join("\n");
  const isKnown = () => Object.hasOwn(Prism.languages, language);
  if (!isKnown() && /^[a-z][\w-]*$/i.test(language)) loadLanguages(language);
  const grammar = isKnown() ? Prism.languages[language] : undefined;
  if (typeof grammar !== "object" || text.length > LONGEST_TEXT) return text.split("\n").map(escapeMarkup);
  return splitAtLineEnds(Prism.highlight(text, grammar, language));
}

/** An element that goes on over a line's end is closed there and opened again on the next line. */
function splitAtLineEnds(html: string): string[] {
  const lines = [""];
  const open: string[] = [];
  for (const [piece] of html.matchAll(/<\/span>|<span[^>]*>|\n|[^<\n]+/g)) {
    if (piece === "\n") {
      lines[lines.length - 1] += "</span>".repeat(open.length);
      lines.push(open.join(""));
      continue;
    }
    if (piece === "</span>") open.pop();
    else if (piece.startsWith("<span")) open.push(piece);
    lines[lines.length - 1] += piece;
  }
  return lines;
}
