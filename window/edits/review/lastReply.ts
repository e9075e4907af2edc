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

/** Reverts the changes of a reply that is about to be replaced. Returns those of the files that were reverted. */
export async function takeBackReplacedReply(chatId: string): Promise<RevertResult[]> {
  const results = await revertAll(lastReplyOf(chatId), { isUnseen: true, isReplaced: true });
  return results.filter(({ reverted }) => reverted);
}
