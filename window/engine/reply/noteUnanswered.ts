import { chatStore, isUserMessage } from "../../chat";
import { addReply } from "./addReply";

/** Adds a failed reply to a message whose turn ended without one, or the next message would replace that message. */
export async function noteUnanswered(chatId: string, turnToken: string): Promise<void> {
  const { getMessage, getActiveBranchLeafMessageId, finalizeAssistantMessage } = chatStore.getState();
  const last = getMessage(chatId, getActiveBranchLeafMessageId(chatId) ?? "");
  if (!last || !isUserMessage(last) || last.messageData.isHidden) return;
  const replyId = await addReply(chatId, { turnToken, parentId: last.id });
  await finalizeAssistantMessage(chatId, replyId, { stopReason: "error" });
}
