import { MergeErrorType, type SearchReplaceError } from "../searchReplace/types";

/** The SEARCH/REPLACE texts that a reply proposes for one file, by the id of their block in the reply. */
export type Blocks = Record<string, string>;

export type MergedBlocks =
  { blocks: Blocks; result: string; isGuess: boolean } | { errors: SearchReplaceError[] };

/** Applies a reply's blocks for one file one after another. If they don't fit together, only the newest is applied. */
export async function mergeBlocks(
  filepath: string,
  fileText: string,
  earlier: Blocks,
  newest: { id: string; text: string },
): Promise<MergedBlocks> {
  const alone = { [newest.id]: newest.text };
  const together = { ...earlier, ...alone };
  if (Object.keys(together).length > 1) {
    const merged = await applyAll(filepath, fileText, together);
    if ("result" in merged) return merged;
  }
  return applyAll(filepath, fileText, alone);
}

async function applyAll(filepath: string, fileText: string, blocks: Blocks): Promise<MergedBlocks> {
  const { SearchReplaceEngine } = await import("../searchReplace/SearchReplaceEngine");
  let text = fileText;
  let isGuess = false;
  for (const searchReplace of Object.values(blocks)) {
    const {
      result,
      errors,
      isGuess: isGuessed,
    } = await SearchReplaceEngine.applySearchReplace({
      originalText: text,
      filepath,
      searchReplace,
    });
    if (errors.length) return { errors };
    if (result === null) return { errors: [UNEXPLAINED] };
    text = result;
    isGuess ||= isGuessed ?? false;
  }
  return { blocks, result: text, isGuess };
}

const UNEXPLAINED: SearchReplaceError = {
  errorType: MergeErrorType.ADV_SEARCH_FAILED,
  errorDescription: "mergeResult was null despite no explicit errors",
};
