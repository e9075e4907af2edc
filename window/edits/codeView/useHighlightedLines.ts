import { startTransition, useEffect, useRef, useState } from "react";
import { fileSystemService } from "../../files";
import { LogCategory, logger } from "../../logger";
import { languageOfExtension } from "./languages";
import { splitLines } from "./splitLines";

export interface ShownLines {
  lines: readonly string[];
  plainLines: readonly string[];
  /** whether `lines` are coloured HTML from the host rather than plain text */
  areHtml: boolean;
}

const NO_LINES: ShownLines = { lines: [], plainLines: [], areHtml: false };

async function highlight(lines: string[], language: string): Promise<ShownLines> {
  try {
    const answer = await fileSystemService.highlightSyntax(lines, language);
    // Without a highlighter, `highlightSyntax` returns the same array.
    return { lines: answer, plainLines: lines, areHtml: answer !== lines };
  } catch {
    logger.warn(
      LogCategory.RENDERER,
      "[SYNTAX-HIGHLIGHTER] Unable to load in syntax highlighting from backend. Defaulting to raw text.",
    );
    return { lines, plainLines: lines, areHtml: false };
  }
}

/** The text's lines in colour. After a change, the old lines stay until the new ones are ready. */
export function useHighlightedLines(
  text: string | null,
  extension: string,
  onSettled: (() => void) | undefined,
): ShownLines {
  const [shown, setShown] = useState(NO_LINES);
  const latest = useRef(onSettled);
  latest.current = onSettled;

  useEffect(() => {
    let isLatest = true;
    const show = (lines: ShownLines) => {
      // A transition draws a long text in steps, so that the window stays responsive.
      if (isLatest) startTransition(() => setShown(lines));
    };
    if (text === null) show(NO_LINES);
    else {
      const language = languageOfExtension(extension);
      logger.debug(
        LogCategory.RENDERER,
        `[SYNTAX-HIGHLIGHTER] Using language ${language} for extension ${extension}`,
      );
      void highlight(splitLines(text), language).then(show);
    }
    return () => {
      isLatest = false;
    };
  }, [text, extension]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: called after every new set of lines
  useEffect(() => {
    if (shown !== NO_LINES || text === null) latest.current?.();
  }, [shown]);

  return shown;
}
