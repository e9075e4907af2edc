import { useEffect, useState } from "react";
import { diffBlockExtension, languageOfExtension } from "../codeView/languages";
import { splitLines } from "../codeView/splitLines";
import type { LineColours } from "./blockHtml";
import type { DiffHunk } from "./diffBlocks";
import { useHighlighterPool } from "./highlighting/DiffHighlighterProvider";

const NO_COLOURS: LineColours = new Map();

/** Texts with more characters than this get no colours. */
const LONGEST_TEXT = 500_000;

/** Colours are found by a line's text and not its number, so they still fit after a change is reverted. */
export function useLineColours(name: string, hunks: readonly DiffHunk[]): LineColours {
  const pool = useHighlighterPool();
  const [colours, setColours] = useState(NO_COLOURS);

  useEffect(() => {
    if (!pool) return;
    let isCurrent = true;
    const language = languageOfExtension(diffBlockExtension(name));
    const side = (lacking: "added" | "removed") =>
      hunks
        .flatMap(({ parts }) => parts.filter((part) => !part[lacking]).map(({ value }) => value))
        .join("")
        .replaceAll("\r\n", "\n");
    const texts = [side("added"), side("removed")].filter((text) => text && text.length <= LONGEST_TEXT);
    void Promise.all(
      texts.map(async (text) => ({ text, tokens: await pool.highlight(text, language) })),
    ).then((sides) => {
      if (!isCurrent) return;
      const known = new Map();
      for (const { text, tokens } of sides)
        for (const [place, line] of splitLines(text).entries())
          if (tokens[place]) known.set(line, tokens[place]);
      // An empty result would only redraw the diff.
      if (known.size) setColours(known);
    });
    return () => {
      isCurrent = false;
    };
  }, [pool, name, hunks]);

  return colours;
}
