import { lastReplyOf } from "../../../contract";
import { revertAll } from "./decide";
import { loadReview, reviewOf } from "./reviewChangesStore";

/** The files that the chat, or its last reply, has changed and on which the user hasn't decided. */
export async function listUndecidedFiles(chatId: string, ofLastReply = false): Promise<string[]> {
  const id = ofLastReply ? lastReplyOf(chatId) : chatId;
  await loadReview(id);
  return reviewOf(id).entries.flatMap(({ completed, filePath }) => (completed ? [] : filePath));
}

/** Takes back the changes of a reply that is about to be replaced. Answers the files for which that worked. */
export async function takeBackReplacedReply(chatId: string): Promise<string[]> {
  const results = await revertAll(lastReplyOf(chatId), { isUnseen: true, isReplaced: true });
  return results.flatMap(({ reverted, filePath }) => (reverted && filePath) || []);
}
