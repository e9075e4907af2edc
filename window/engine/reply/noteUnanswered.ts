import { chatStore, isUserMessage } from "../../chat";
import { addReply } from "./addReply";

/** A message whose turn went down before it had a reply gets a notice, or the next one would take its place. */
export async function noteUnanswered(chatId: string, turnToken: string): Promise<void> {
  const { getMessage, getActiveBranchLeafMessageId, finalizeAssistantMessage } = chatStore.getState();
  const last = getMessage(chatId, getActiveBranchLeafMessageId(chatId) ?? "");
  if (!last || !isUserMessage(last) || last.messageData.isHidden) return;
  const replyId = await addReply(chatId, { turnToken, parentId: last.id });
  await finalizeAssistantMessage(chatId, replyId, { stopReason: "error" });
}
