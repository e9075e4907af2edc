import { lastReplyOf, type RevertResult, type ReviewSnapshotEntry } from "../../../contract";
import { revertAll } from "./decide";
import { loadReview, reviewOf } from "./reviewChangesStore";

/** Lists the files that the chat, or only its last reply, has changed and that the user hasn't finished reviewing. */
export async function listUndecidedFiles(
  chatId: string,
  ofLastReply = false,
): Promise<ReviewSnapshotEntry[]> {
  const id = ofLastReply ? lastReplyOf(chatId) : chatId;
  await loadReview(id);
  return reviewOf(id).entries.filter(({ completed }) => !completed);
}

/**
 * Reverts the changes of replies that are about to be replaced: of the last reply, or of all `since` a time. Returns
 * those of the files that were reverted.
 */
export async function takeBackReplacedReplies(chatId: string, since?: number): Promise<RevertResult[]> {
  const review = since === undefined ? lastReplyOf(chatId) : chatId;
  const results = await revertAll(review, { isUnseen: true, isReplaced: true, since });
  return results.filter(({ reverted }) => reverted);
}
