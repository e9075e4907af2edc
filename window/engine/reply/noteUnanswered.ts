import { chatStore, isUserMessage } from "../../chat";
import { addReply } from "./addReply";

/** A message whose turn ended without a reply gets a failed one, or the next message would take its place. */
export async function noteUnanswered(chatId: string, turnToken: string): Promise<void> {
  const { getMessage, getActiveBranchLeafMessageId, finalizeAssistantMessage } = chatStore.getState();
  const last = getMessage(chatId, getActiveBranchLeafMessageId(chatId) ?? "");
  if (!last || !isUserMessage(last) || last.messageData.isHidden) return;
  const replyId = await addReply(chatId, { turnToken, parentId: last.id });
  await finalizeAssistantMessage(chatId, replyId, { stopReason: "error" });
}
