import type { ReviewFileBlock } from "./types";

/** The tabs of a file. "merged" holds the current text. */
export type BlockTab = "raw" | "diff" | "merged";
export type BlockTabs = Readonly<Record<string, BlockTab>>;

/**
 * Chooses each file's tab by its state, unless the user has chosen one. A failed file always shows "raw", where the
 * errors are explained.
 */
export function chooseTabs(
  blocks: readonly Pick<ReviewFileBlock, "filename" | "state">[],
  tabs: BlockTabs,
  chosenByUser: ReadonlySet<string>,
  isFirst: boolean,
): BlockTabs {
  const next = { ...tabs };
  for (const { filename, state } of blocks) {
    const isChosen = chosenByUser.has(filename);
    if (state === "error") next[filename] = "raw";
    else if (state === "merging" && !isChosen) next[filename] = "merged";
    else if (state === "done" && !isChosen && !(isFirst && tabs[filename])) next[filename] = "diff";
  }
  return next;
}
