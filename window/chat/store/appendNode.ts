import type { AppendConversationNodeRequest, ChatMessage } from "../../../contract";
import { HistoryError } from "../history/errors";
import { hostAPI } from "../hostAPI";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import type { ChatAccess } from "./access";

/** Whether the host places new messages itself and answers the whole history. */
export const hostAppendsNodes = (): boolean => Boolean(hostAPI().appendConversationNode);

/**
 * Has the host append a message and takes over its history. What still streams is written first: the
 * answer would otherwise put an older text in its place.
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
