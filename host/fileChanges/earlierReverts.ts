/**
 * The user can review the changes of a whole chat, or only those of its last reply. In both places, changes can be
 * reverted and a revert can be undone. This file lets the review of the whole chat also undo the reverts that were made
 * in the reviews of single replies.
 */

import { lastReplyOf, type RevertedFile } from "../../contract";
import type { FileChanges } from "./fileChanges";
import { listReverts } from "./revertFile";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { type UndoneRevert, undoReverts } from "./undoReverts";
import { chatOf } from "./whichReview";

type Reviews = Pick<FileChanges, "review" | "decide">;

/**
 * Call this when a chat's next reply begins. The review of the last reply is then emptied for it. Only the reverts are
 * kept, since the review of the whole chat can still undo them.
 */
export async function beginAnew(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  for (const row of unrevertedRows(chat)) await snapshots.forget(row);
  snapshots.kept.clear();
  for (const { reverted } of snapshots.rows) if (reverted) reverted.isEarlier = true;
  await chat.saveAndTell();
}

async function listWithReplies({ review }: Reviews, id: string): Promise<RevertedFile[]> {
  if (id !== chatOf(id)) return [];
  return review(lastReplyOf(id), async (chat) => listReverts(chat, true));
}

export async function listUndoable(reviews: Reviews, id: string): Promise<RevertedFile[]> {
  const own = await reviews.review(id, async (chat) => listReverts(chat));
  const reverts = [...own, ...(await listWithReplies(reviews, id))];
  // Some chats have only one review for everything. Both lists are then the same, so each revert is kept only once.
  return [...new Map(reverts.map((revert) => [revert.snapshotId, revert])).values()];
}

export async function undoAny(reviews: Reviews, id: string, snapshotIds: string[]): Promise<UndoneRevert[]> {
  const withReplies = new Set((await listWithReplies(reviews, id)).map(({ snapshotId }) => snapshotId));
  const own = snapshotIds.filter((snapshotId) => !withReplies.has(snapshotId));
  const others = snapshotIds.filter((snapshotId) => withReplies.has(snapshotId));
  const undo = async (review: string, ids: string[]) =>
    ids.length ? reviews.decide(review, (chat) => undoReverts(chat, ids), false, ids) : [];
  return [...(await undo(id, own)), ...(await undo(lastReplyOf(id), others))];
}
