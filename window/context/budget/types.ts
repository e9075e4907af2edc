import type { ResponseContentItem, ToolEventContent } from "../../../contract";

/** The newest tool results of a running turn, up to this size, are never summarised. */
export interface TailFloor {
  budgetTokens: number;
}

/** A part of a reply whose size is counted: one text, or a group of tool results. */
export interface ContextUnit {
  /** estimated tokens */
  size: number;
  /** empty for a text */
  toolCallIds: string[];
  endsOnToolResult: boolean;
}

export type ContextUnitDetails =
  | (ContextUnit & { endsOnToolResult: false; segment: ResponseContentItem })
  | (ContextUnit & { endsOnToolResult: true; toolEvents: ToolEventContent[] });

/** The place where a reply is cut, and what a summary of the part before it covers. */
export interface ContentSplit {
  coveredToolCallIds: string[];
  /** the number of units before the cut */
  cutSegmentIndex: number;
  totalSize: number;
  coveredSize: number;
}
