import { chatStore } from "../../chat";

/**
 * Returns the message that the next one must follow: the last of the shown branch, since messages and summaries can
 * come after the reply. If the user is looking at another branch, it's the reply itself.
 */
export function endOfBranchWith(chatId: string, replyId: string): string {
  const path = chatStore.getState().getChatStateBySession(chatId)?.activeBranchPath ?? [];
  return (path.includes(replyId) && path.at(-1)) || replyId;
}
