/*
 * Turns the edits of a reply into blocks that the edit view can draw, each with the file's text on
 * disk, the parts of the diff and the resulting text. Edits of the latest reply use the parts
 * found in the file or stored by their merge. Those of an older reply are applied afresh to the
 * current text, and the ones that fail also end up in the list of conflicts. Nothing is written to
 * disk here.
 */
import { decideAll, mergeDiffParts } from "../../../contract/diffParts";
import { diffTexts } from "../../../contract/diffTexts";
import { readFileContent } from "../../files";
import { i18n } from "../../i18n";
import { saveFailedText } from "../../notices";
import type { ReviewFileBlock } from "../editView/types";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import type { FileDiff, FileDiffStatus } from "../fileDiffs/types";
import { findPartsIn } from "../saving/rebuildFile";
import { SearchReplaceEngine } from "../searchReplace/SearchReplaceEngine";
import type { SearchReplaceError } from "../searchReplace/types";

/** An older edit that no longer fits its file. */
export interface EditConflict {
  filename: string;
  errors: readonly SearchReplaceError[];
  rawSearchReplace: string;
}

export interface MessageBlocks {
  blocks: ReviewFileBlock[];
  conflicts: EditConflict[];
}

const CONFLICT_NOTE = "\n\n// ⚠️ CONFLICT: Some edits could not be applied";

/**
 * An edit with any other status, such as "early-exit", is shown as "error".
 */
const SHOWN_STATES: readonly FileDiffStatus[] = ["streaming", "merging", "done"];

/** Builds the edit view's blocks for a reply's edits. Edits of an older reply are applied to the current files. */
export async function buildMessageBlocks(
  diffs: readonly FileDiff[],
  projectPath: string | null,
  isHistorical: boolean,
): Promise<MessageBlocks> {
  // The files are read side by side, but the blocks keep the order of `diffs`.
  const built = await Promise.all(diffs.map((diff) => buildBlock(diff, projectPath, isHistorical)));
  return {
    blocks: built.map(({ block }) => block),
    conflicts: built.flatMap(({ block, isConflict }) =>
      isConflict ? [{ filename: block.filename, errors: block.errors, rawSearchReplace: block.content }] : [],
    ),
  };
}

async function buildBlock(diff: FileDiff, projectPath: string | null, isHistorical: boolean) {
  const { diffId, status, rawSearchReplaceText, diffMergeResults, isNewFile } = diff;
  const path = editedFilePath(projectPath, diffId);
  // A file that is missing or can't be read counts as empty, so one bad file doesn't keep the
  // other blocks from being built.
  const onDisk = (await readFileContent(path).catch(() => "")) ?? "";
  const block = {
    filename: diffId.filepath,
    state: SHOWN_STATES.includes(status) ? (status as ReviewFileBlock["state"]) : "error",
    content: rawSearchReplaceText,
    originalContent: onDisk,
    isNewFile,
    problem: diff.saveError
      ? saveFailedText(diffId.filepath, diff.saveError)
      : diff.isGuess
        ? i18n.t("chat:fileEdit.guessedPlace")
        : undefined,
  };
  // With an empty or missing file there is nothing to search in, so such an edit takes the path
  // below and is never reported as a conflict.
  if (isHistorical && rawSearchReplaceText && onDisk) {
    const { result, errors } = await SearchReplaceEngine.applySearchReplace({
      originalText: onDisk,
      filepath: diffId.filepath,
      searchReplace: rawSearchReplaceText,
    });
    // Without a result the note is added to the file's text, so the diff shows it as new lines at
    // the end. An empty result is a valid one and is kept.
    const text = result ?? onDisk + CONFLICT_NOTE;
    return {
      block: { ...block, errors, parts: diffTexts(onDisk, text), result: text },
      isConflict: errors.length > 0,
    };
  }
  // The order matters: parts that fit the text on disk win over those stored by the merge. If
  // there are neither, comparing the text with itself gives a diff without changes.
  const parts = findPartsIn(diff, onDisk) ?? diffMergeResults?.diffPartsList ?? diffTexts(onDisk, onDisk);
  const errors = diffMergeResults?.searchReplaceErrors ?? [];
  // The result is the text as it would be with all changes accepted.
  return {
    block: { ...block, errors, parts, result: mergeDiffParts(parts, decideAll(parts, true)) },
    isConflict: false,
  };
}
