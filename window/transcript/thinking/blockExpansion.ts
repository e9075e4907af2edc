import { createContext } from "react";

/** How a block opens and folds all blocks inside it: they obey each change of these counters. */
export interface BlockExpansion {
  expandAllNonce: number;
  collapseAllNonce: number;
  /** how the blocks start */
  defaultExpanded?: boolean;
}

export const BlockExpansionContext = createContext<BlockExpansion>({
  expandAllNonce: 0,
  collapseAllNonce: 0,
});
