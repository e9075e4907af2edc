/*
 * Computes what an edit of an older message would do to the file as it is now, without writing it.
 * While the result is wanted, the hook reads the file, runs the stored search/replace text over it
 * and keeps both sides. A failure gives null.
 */
import { useEffect, useState } from "react";
import { readFileContent } from "../../files";
import { i18n } from "../../i18n";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import type { FileDiff } from "../fileDiffs/types";
import type { DiffSides } from "./historicalTexts";

interface ReappliedEdit extends DiffSides {
  hasConflicts: boolean;
}

/** What an edit of an older message would do to the current file. */
export function useReappliedEdit(
  { diffId, rawSearchReplaceText }: FileDiff,
  projectPath: string | null,
  isWanted: boolean,
): { reapplied: ReappliedEdit | null; isRecomputing: boolean } {
  const [reapplied, setReapplied] = useState<ReappliedEdit | null>(null);
  const [isRecomputing, setRecomputing] = useState(false);
  const { filepath, toolCallId } = diffId;

  useEffect(() => {
    if (!isWanted || !rawSearchReplaceText) return setReapplied(null);
    let isCurrent = true;
    setRecomputing(true);
    reapply(editedFilePath(projectPath, { filepath, toolCallId }), filepath, rawSearchReplaceText)
      .catch(() => null)
      .then((edit) => {
        // The inputs changed or the component is gone, so this late answer must not replace a
        // newer one or end its loading state.
        if (!isCurrent) return;
        setReapplied(edit);
        setRecomputing(false);
      });
    return () => {
      isCurrent = false;
    };
  }, [isWanted, rawSearchReplaceText, filepath, toolCallId, projectPath]);

  return { reapplied, isRecomputing };
}

async function reapply(path: string, filepath: string, searchReplace: string): Promise<ReappliedEdit> {
  // A file that reads as null is treated as empty.
  const original = (await readFileContent(path)) ?? "";
  const { SearchReplaceEngine } = await import("../searchReplace/SearchReplaceEngine");
  const { result, errors } = await SearchReplaceEngine.applySearchReplace({
    originalText: original,
    filepath,
    searchReplace,
  });
  const conflict = `${original}\n\n// ${i18n.t("chat:diff.conflictCouldNotApply")}`;
  // Without a result, the modified side is the current text plus a comment line with the notice,
  // so the diff shows the notice as added.
  return { original, modified: result ?? conflict, hasConflicts: errors.length > 0 };
}
