import type { ChatMessage } from "../../../contract";

/** The path through the message tree that the user sees. */
export interface BranchActions {
  /** without compact nodes and hidden user messages */
  getVisibleMessageIds(sessionId: string): string[];
  /** copies, compact and hidden nodes included */
  getVisibleMessages(sessionId: string): ChatMessage[];
  /** copies of the stored path, else of the way from the root to the message */
  getMessagePath(sessionId: string, messageId: string): ChatMessage[];
  getVisibleLeafMessageId(sessionId: string): string | null;
  getActiveBranchLeafMessageId(sessionId: string): string | null;
  updateActiveBranchPath(sessionId: string, path: string[]): void;
  navigateToBranch(sessionId: string, parentId: string, childId: string): Promise<void>;
  cycleBranch(sessionId: string, parentId: string, direction: "next" | "prev"): Promise<void>;
  /** forgets selections that the tree doesn't bear out */
  validateAndApplyBranchSelections(sessionId: string): void;
  saveAllActiveBranchPaths(): Promise<void>;
}
