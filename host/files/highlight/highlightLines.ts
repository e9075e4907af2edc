import Prism from "prismjs";
import loadLanguages from "prismjs/components/index.js";
import { escapeMarkup } from "../../../contract";

/** Longer texts are shown without colours, since colouring them takes too long. */
const LONGEST_TEXT = 500_000;

loadLanguages.silent = true;

/** Returns each line as HTML, with the CSS classes of Prism. A text in an unknown language isn't coloured. */
export function highlightLines(lines: string[], language: string): string[] {
  const text = lines.map((line) => line.replace(/\r?\n/g, " ")).join("\n");
  const isKnown = () => Object.hasOwn(Prism.languages, language);
  if (!isKnown() && /^[a-z][\w-]*$/i.test(language)) loadLanguages(language);
  const grammar = isKnown() ? Prism.languages[language] : undefined;
  if (typeof grammar !== "object" || text.length > LONGEST_TEXT) return text.split("\n").map(escapeMarkup);
  return splitAtLineEnds(Prism.highlight(text, grammar, language));
}

/** Splits HTML into lines. Elements that go on over a line's end are closed there and opened again. */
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
