/*
 * Turns the merge errors of a reply's files into a short text for the chat and a longer one for
 * the model. Files without errors are dropped, and each of the others gets a section in which
 * `feedbackOn` words the errors by type. The chat text is translated, whereas the model's text is
 * fixed English.
 */
import { i18n } from "../../i18n";
import { LogCategory, logger } from "../../logger";
import type { SearchReplaceError } from "../searchReplace/types";
import { BlockMergeErrorType } from "./mergeErrors";
import type { ReviewFileBlock } from "./types";

/** The texts for the chat and for the model when a message is sent again because its edits failed. */
export interface MergeRetryRecord {
  retryMessage: string;
  promptAppendMessage: string;
}

const INTRODUCTION = `In your last answer you proposed edits by giving the text to replace in a "<<<<<<< SEARCH" block and the new text before the "REPLACE >>>>>>>" marker.
Some of these edits could not be applied because of the text in their SEARCH block.
Below is feedback for each SEARCH/REPLACE edit that could not be used.
Generate the edits of each of these files again.
Address the following issues while you do so:
`;

/** Undefined for errors that a better search text can't fix. */
function feedbackOn(error: SearchReplaceError, filename: string): string | undefined {
  // The defaults keep the word "undefined" out of the prompt when an error carries no text.
  const { errorType, searchString = "", nextFindString = "" } = error;
  switch (errorType) {
    case BlockMergeErrorType.NO_MATCH:
      return `The exact text of this SEARCH block was not found in the file. Give exactly the text that you want to replace in ${filename}. The text that was not found: ${searchString}`;
    case BlockMergeErrorType.MULTIPLE_MATCHES:
      return `The text of this SEARCH block was found in several places of ${filename}, so its replacement is ambiguous. Add more of the text before and/or after it, so that the place is unique. The text with several matches: ${searchString}`;
    case BlockMergeErrorType.OVERLAPPING_MATCHES:
      return `Several SEARCH blocks of ${filename} overlap, so after one replacement another may no longer be found. Put their text into one single SEARCH block. The overlapping texts: (1) ${searchString} (2) ${nextFindString}`;
    default:
      return undefined;
  }
}

export function buildMergeRetryPrompt(
  blocks: readonly Pick<ReviewFileBlock, "filename" | "errors">[],
): MergeRetryRecord {
  const failed = blocks.filter(({ errors }) => errors.length > 0);
  // Counts errors of every type, also those without feedback. One `NO_MATCH` and one unknown type
  // give a count of 2 but a single item in the list.
  const count = failed.reduce((sum, { errors }) => sum + errors.length, 0);
  const feedback = failed.map(({ filename, errors }) => {
    // If none of a file's errors has feedback the list is empty, but the file's heading is still
    // written.
    const items = errors
      .map((error) => feedbackOn(error, filename))
      .filter((text) => text !== undefined)
      .map((text) => `\t - ${text}\n`);
    return `\tThe generated text for file ${filename} had these issues in the SEARCH-REPLACE output.\n${items.join("")}\n`;
  });
  const promptAppendMessage = INTRODUCTION + feedback.join("");
  logger.info(LogCategory.RENDERER, `[PROMPT-APPEND] ${promptAppendMessage}`);
  // With no errors at all the count is 0, which selects the message without a number. The model's
  // text is then just the introduction.
  return {
    retryMessage: count
      ? i18n.t("chat:composerMerger.resentToFixErrors", { count })
      : i18n.t("chat:merge.retry.resolveConflict"),
    promptAppendMessage,
  };
}
