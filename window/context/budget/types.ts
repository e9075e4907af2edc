import type { ResponseContentItem, ToolEventContent } from "../../../contract";

/** The newest tool results of a running turn stay whole up to this size. */
export interface TailFloor {
  budgetTokens: number;
}

/** A piece of a reply as budgets count it: one text, or tool results that stand together. */
export interface ContextUnit {
  /** estimated tokens */
  size: number;
  /** none for a text */
  toolCallIds: string[];
  endsOnToolResult: boolean;
}

export type ContextUnitDetails =
  | (ContextUnit & { endsOnToolResult: false; segment: ResponseContentItem })
  | (ContextUnit & { endsOnToolResult: true; toolEvents: ToolEventContent[] });

/** Where a reply is cut in two for a summary of its older part. */
export interface ContentSplit {
  coveredToolCallIds: string[];
  /** counts units */
  cutSegmentIndex: number;
  totalSize: number;
  coveredSize: number;
}
