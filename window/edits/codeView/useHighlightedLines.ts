import { startTransition, useEffect, useRef, useState } from "react";
import { fileSystemService } from "../../files";
import { LogCategory, logger } from "../../logger";
import { languageOfExtension } from "./languages";
import { splitLines } from "./splitLines";

export interface ShownLines {
  lines: readonly string[];
  plainLines: readonly string[];
  /** the host's colouring; otherwise the lines are plain text */
  areHtml: boolean;
}

const NO_LINES: ShownLines = { lines: [], plainLines: [], areHtml: false };

async function highlight(lines: string[], language: string): Promise<ShownLines> {
  try {
    const answer = await fileSystemService.highlightSyntax(lines, language);
    // Without a highlighter the lines come back as they are.
    return { lines: answer, plainLines: lines, areHtml: answer !== lines };
  } catch {
    logger.warn(
      LogCategory.RENDERER,
      "[SYNTAX-HIGHLIGHTER] Unable to load in syntax highlighting from backend. Defaulting to raw text.",
    );
    return { lines, plainLines: lines, areHtml: false };
  }
}

/** The text's lines, coloured. After a change the earlier ones stay until the new ones have come. */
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
      // A long text is drawn in pieces, between which the window answers.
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: told after every new set of lines
  useEffect(() => {
    if (shown !== NO_LINES || text === null) latest.current?.();
  }, [shown]);

  return shown;
}
