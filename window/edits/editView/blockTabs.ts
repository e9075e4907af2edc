import type { ReviewFileBlock } from "./types";

/** "merged" is shown as the current text. */
export type BlockTab = "raw" | "diff" | "merged";
export type BlockTabs = Readonly<Record<string, BlockTab>>;

/**
 * Shows of each file what its state makes worth a look, unless the user has chosen. A failed file always
 * shows why it failed once that is known.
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
    if (state === "error" || state === "save-conflict") next[filename] = "raw";
    else if (state === "merging" && !isChosen) next[filename] = "merged";
    else if (state === "done" && !isChosen && !(isFirst && tabs[filename])) next[filename] = "diff";
  }
  return next;
}
