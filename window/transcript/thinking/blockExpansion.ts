import { createContext } from "react";

/** Lets an outer block open or fold all blocks inside it: they react to each change of these counters. */
export interface BlockExpansion {
  expandAllNonce: number;
  collapseAllNonce: number;
  /** whether the inner blocks are open at first */
  defaultExpanded?: boolean;
}

export const BlockExpansionContext = createContext<BlockExpansion>({
  expandAllNonce: 0,
  collapseAllNonce: 0,
});
