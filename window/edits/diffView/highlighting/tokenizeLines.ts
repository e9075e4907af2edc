/*
 * Turns code into coloured pieces, grouped by line. Prism returns nested tokens that can span
 * several lines; they are walked in text order and split at each newline. The order of the
 * language imports matters, because some extend others: C++ needs C, and TSX needs JSX and
 * TypeScript.
 */
import Prism from "./prism";
import "prismjs/components/prism-markup-templating";
import "prismjs/components/prism-typescript";
import "prismjs/components/prism-jsx";
import "prismjs/components/prism-tsx";
import "prismjs/components/prism-json";
import "prismjs/components/prism-markdown";
import "prismjs/components/prism-python";
import "prismjs/components/prism-go";
import "prismjs/components/prism-rust";
import "prismjs/components/prism-bash";
import "prismjs/components/prism-c";
import "prismjs/components/prism-cpp";
import "prismjs/components/prism-csharp";
import "prismjs/components/prism-java";
import "prismjs/components/prism-kotlin";
import "prismjs/components/prism-php";
import "prismjs/components/prism-ruby";
import "prismjs/components/prism-scss";
import "prismjs/components/prism-sql";
import "prismjs/components/prism-swift";
import "prismjs/components/prism-toml";
import "prismjs/components/prism-yaml";
import type { Token } from "../lineHtml";

type Stream = ReturnType<typeof Prism.tokenize>[number];

/** The coloured pieces of each line; empty for an unknown language. */
export function tokenizeLines(text: string, language: string): Token[][] {
  // Only own entries count, so a name such as "constructor" doesn't find an inherited function.
  const grammar = Object.hasOwn(Prism.languages, language) ? Prism.languages[language] : undefined;
  if (!grammar) return [];
  const lines: Token[][] = [[]];
  const add = (piece: string, type: string) => {
    // A piece "a\nb" ends the current line with "a" and begins the next with "b", both with the
    // same type. An empty line keeps its place as an empty list.
    for (const [place, part] of piece.split("\n").entries()) {
      if (place > 0) lines.push([]);
      if (part) lines.at(-1)?.push([part, type]);
    }
  };
  const walk = (stream: Stream | Stream[], type: string) => {
    if (typeof stream === "string") add(stream, type);
    else if (Array.isArray(stream)) for (const part of stream) walk(part, type);
    else walk(stream.content as Stream | Stream[], stream.type);
  };
  walk(Prism.tokenize(text, grammar), "");
  return lines;
}
