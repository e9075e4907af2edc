import { useEffect, useState } from "react";
import { diffTexts } from "../../../contract/diffTexts";
import { LogCategory, logger } from "../../logger";
import { countDiffLineChanges, type LineChanges } from "../diffParts/countDiffLineChanges";
import type { ReviewFileBlock } from "./types";

/** How many lines a merged file gains and loses; null until they are counted. */
export function useDiffSummary({ state, originalContent, result }: ReviewFileBlock): LineChanges | null {
  const [summary, setSummary] = useState<LineChanges | null>(null);
  useEffect(() => {
    if (state !== "done") return setSummary(null);
    // Counting can take a while, so the header is drawn first.
    const timer = setTimeout(() => {
      try {
        setSummary(countDiffLineChanges(diffTexts(originalContent, result)));
      } catch (error) {
        logger.warn(LogCategory.RENDERER, `[STREAM-BLOCK-HEADER] Unable to get diff summary: ${error}`);
        setSummary({ added: result.split("\n").length, removed: 0 });
      }
    });
    return () => clearTimeout(timer);
  }, [state, originalContent, result]);
  return summary;
}
