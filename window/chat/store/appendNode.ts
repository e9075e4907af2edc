import type { AppendConversationNodeRequest, ChatMessage } from "../../../contract";
import { HistoryError } from "../history/errors";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import type { ChatAccess } from "./access";

/**
 * Lets the host add a message, and accepts the history that it returns. Streamed updates are stored first, since the
 * returned history would otherwise replace them with older text.
 */
export async function appendNode(
  chats: ChatAccess,
  request: Omit<AppendConversationNodeRequest, "projectPath">,
  onStored?: () => void,
): Promise<ChatMessage> {
  const { chatId, message } = request;
  const projectPath = chats.get().getSessionProject(chatId);
  if (!projectPath) throw new Error(HistoryError.NotHydrated);
  if (chatPersistence.hasPendingWrites(chatId)) await chatPersistence.settleWrites(chatId);
  const snapshot = await window.hostAPI.appendConversationNode({ ...request, projectPath });
  onStored?.();
  chats.get().acceptConversationSnapshot(chatId, snapshot);
  const appended = findMessage(snapshot.messages, message.id);
  if (!appended) throw new Error(HistoryError.AppendMissing);
  return appended;
}
