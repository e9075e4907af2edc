import type { ChatMessage } from "../../../contract";
import type { ChatSessionState } from "./chatState";

/** Records come live and must not be changed; copies say so. */
export interface ReadActions {
  getActiveSessionId(): string | null;
  getChatState(): ChatSessionState;
  getChatStateBySession(sessionId: string): ChatSessionState | null;
  getBranchSelections(sessionId: string): Record<string, string> | undefined;
  getMessage(sessionId: string, messageId: string): ChatMessage | null;
  /** copies of all messages, every branch included */
  getMessages(sessionId: string): ChatMessage[];
  /** whether it is the last message that isn't a compact node, in stored order */
  isMessageLatest(sessionId: string, messageId: string): boolean;
  getUserMessageText(message: ChatMessage, variantKey?: string): string;
}
