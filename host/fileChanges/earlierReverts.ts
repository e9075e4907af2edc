/** Lets the review of a whole chat also undo the reverts that the user made in the reviews of its replies. */

import { lastReplyOf, type RevertedFile } from "../../contract";
import type { FileChanges } from "./fileChanges";
import { type UndoneRevert, undoReverts } from "./restoreSnapshot";
import { listReverts } from "./revertFile";
import { openRows, type ReviewedChat } from "./reviewedChat";
import { chatOfReply } from "./whichReview";

type Reviews = Pick<FileChanges, "review" | "decide">;

/**
 * Empties the last reply's review for the next reply. Reverts are kept, since the whole chat's review can still undo
 * them.
 */
export async function beginAnew(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  for (const row of openRows(chat)) await snapshots.forget(row);
  for (const { reverted } of snapshots.rows) if (reverted) reverted.isEarlier = true;
  await snapshots.save();
  chat.changed();
}

async function listWithReplies({ review }: Reviews, id: string): Promise<RevertedFile[]> {
  if (chatOfReply(id)) return [];
  return review(lastReplyOf(id), (chat) => listReverts(chat, true));
}

export async function listUndoable(reviews: Reviews, id: string): Promise<RevertedFile[]> {
  const own = await reviews.review(id, (chat) => listReverts(chat));
  const reverts = [...own, ...(await listWithReplies(reviews, id))];
  // Both lists hold the same reverts if the chat has only one review (`whichReview.ts`).
  return [...new Map(reverts.map((revert) => [revert.snapshotId, revert])).values()];
}

export async function undoAny(reviews: Reviews, id: string, snapshotIds: string[]): Promise<UndoneRevert[]> {
  const withReplies = new Set((await listWithReplies(reviews, id)).map(({ snapshotId }) => snapshotId));
  const own = snapshotIds.filter((snapshotId) => !withReplies.has(snapshotId));
  const others = snapshotIds.filter((snapshotId) => withReplies.has(snapshotId));
  const results = own.length ? await reviews.decide(id, (chat) => undoReverts(chat, own)) : [];
  if (!others.length) return results;
  const putBack = await reviews.decide(lastReplyOf(id), async (chat) => {
    const earlier = new Set(
      chat.snapshots.rows.flatMap(({ snapshotId, reverted }) => (reverted?.isEarlier ? snapshotId : [])),
    );
    const undone = await undoReverts(chat, others);
    // An earlier reply wrote these files, so they don't belong in the review of the latest reply.
    for (const row of openRows(chat)) if (earlier.has(row.snapshotId)) await chat.snapshots.forget(row);
    return undone;
  });
  return [...results, ...putBack];
}
