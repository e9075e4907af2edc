import type { TailFloor } from "../budget/types";

/** For each message the child that is shown. */
export type BranchSelections = Readonly<Record<string, string>>;

export interface HistoryOptions {
  /** only the running turn keeps whole tool results, and only those within its floor */
  stripToolResults?: boolean;
  /** the reply that the running turn writes */
  activeAssistantMessageId?: string;
  activeTailFloor?: TailFloor | null;
  /** text at the end of the running reply becomes a message of its own */
  unfoldActiveTrailingText?: boolean;
}
