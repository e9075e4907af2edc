import { lastReplyOf } from "../../../contract";
import { useReviewChangesStore } from "./reviewChangesStore";
import { getReviewSession } from "./reviewSessions";

/** The files that the chat, or its last reply, has changed and on which the user hasn't decided. */
export async function listUndecidedFiles(chatId: string, ofLastReply = false): Promise<string[]> {
  const id = ofLastReply ? lastReplyOf(chatId) : chatId;
  await useReviewChangesStore.getState().loadForChat(id);
  const entries = useReviewChangesStore.getState().byChatId.get(id) ?? [];
  return entries.filter(({ completed }) => !completed).map(({ filePath }) => filePath);
}

/** Takes back the changes of a reply that is about to be replaced. Answers the files for which that worked. */
export async function takeBackReplacedReply(chatId: string): Promise<string[]> {
  const session = getReviewSession(lastReplyOf(chatId));
  const results = await session.revertAll({ isUnseen: true, isReplaced: true });
  return results.flatMap(({ reverted, filePath }) => (reverted && filePath) || []);
}
