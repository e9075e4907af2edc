import { chatStore } from "../../chat";

/**
 * What the next message after a reply follows. More messages and summaries can stand behind the reply, and
 * the user may be looking at another branch meanwhile.
 */
export function endOfBranchWith(chatId: string, replyId: string): string {
  const path = chatStore.getState().getChatStateBySession(chatId)?.activeBranchPath ?? [];
  return (path.includes(replyId) && path.at(-1)) || replyId;
}
