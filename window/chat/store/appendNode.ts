import type { AppendConversationNodeRequest, ChatMessage } from "../../../contract";
import { HistoryError } from "../history/errors";
import { hostAPI } from "../hostAPI";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import type { ChatAccess } from "./access";

/** Whether the host adds new messages to the tree itself and returns the whole history. */
export const hostAppendsNodes = (): boolean => Boolean(hostAPI().appendConversationNode);

/**
 * Lets the host add a message, and accepts the history that it returns. Streamed updates are stored first, since the
 * returned history would otherwise replace them with older text.
 */
export async function appendNode(
  chats: ChatAccess,
  request: AppendConversationNodeRequest,
  onStored?: () => void,
): Promise<ChatMessage[]> {
  const { chatId } = request;
  if (chatPersistence.hasPendingWrites(chatId)) await chatPersistence.settleWrites(chatId);
  const snapshot = await hostAPI().appendConversationNode?.(request);
  if (!snapshot) throw new Error(HistoryError.AppendMissing);
  onStored?.();
  chats.get().acceptConversationSnapshot(chatId, snapshot);
  return snapshot.messages;
}

export function requireAppended(messages: readonly ChatMessage[], messageId: string): ChatMessage {
  const appended = findMessage(messages, messageId);
  if (!appended) throw new Error(HistoryError.AppendMissing);
  return appended;
}
