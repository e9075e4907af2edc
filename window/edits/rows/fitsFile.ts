import { readFileContent } from "../../files";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import type { ChatDiffs, FileDiff } from "../fileDiffs/types";
import { parseSearchReplaceBlocks } from "../searchReplace/parsePairs";
import { applyPairs, SearchReplaceEngine } from "../searchReplace/SearchReplaceEngine";

/** Whether no later message of the chat edited the file. */
function isLatest({ diffId: { messageId, filepath } }: FileDiff, chatDiffs: ChatDiffs): boolean {
  const ids = [...chatDiffs.keys()];
  const later = ids.includes(messageId) ? ids.slice(ids.indexOf(messageId) + 1) : [];
  return !later.some((id) => chatDiffs.get(id)?.fileDiffs.some(({ diffId }) => diffId.filepath === filepath));
}

/** Whether an edit can still be accepted or undone in the file as it is now. */
export async function fitsFile(
  diff: FileDiff,
  action: "accept" | "undo",
  chatDiffs: ChatDiffs,
  projectPath: string,
): Promise<boolean> {
  if (isLatest(diff, chatDiffs)) return true;
  const { diffId, rawSearchReplaceText: searchReplace } = diff;
  const { filepath } = diffId;
  const text = await readFileContent(editedFilePath(projectPath, diffId)).catch(() => null);
  const pairs = parseSearchReplaceBlocks(searchReplace);
  if (action === "undo") {
    const inverse = pairs.map(({ search, replace }) => ({ search: replace.trim(), replace: search.trim() }));
    // A text that the edit only removed can't be restored, since nothing in the file shows where it was.
    if (text === null || !inverse.every(({ search }) => search)) return false;
    return applyPairs(text, filepath, inverse).result !== null;
  }
  const createsFile = pairs.length === 1 && !pairs[0].search.trim();
  if (text === null && !createsFile) return false;
  const applied = await SearchReplaceEngine.applySearchReplace({
    originalText: text ?? "",
    filepath,
    searchReplace,
  });
  return applied.result !== null;
}
