import type { ConversationSnapshot, ResponseContentItem } from "../../../contract";

export interface HistoryActions {
  /** takes the host's copy of the chat, unless a newer one is known */
  acceptConversationSnapshot(sessionId: string, snapshot: ConversationSnapshot): void;
  replaceAssistantResponseContent(
    sessionId: string,
    messageId: string,
    segments: ResponseContentItem[],
  ): Promise<void>;
  /** deletes the message and all that follow it in stored order; false when it isn't stored that way */
  clearHistorySinceMessage(sessionId: string, messageId: string): Promise<boolean>;
}
