/**
 * What was taken back with a reply can be undone beside that reply, and from the user's next message on in the review
 * of the whole chat.
 */

import { lastReplyOf, type RevertedFile, type ReviewUndo } from "../../contract";
import type { FileChanges } from "./fileChanges";
import { listReverts } from "./revertFile";
import { openRows, type ReviewedChat } from "./reviewedChat";
import { chatOfReply } from "./whichReview";
import { undoReview } from "./writeReviewed";

type Reviews = Pick<FileChanges, "review" | "decide">;

/** The review of the last reply begins with the next one. */
export async function beginAnew(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  for (const row of openRows(chat)) await snapshots.forget(row);
  for (const { reverted } of snapshots.rows) if (reverted) reverted.isEarlier = true;
  await snapshots.save();
  chat.changed();
}

const listEarlier = async ({ review }: Reviews, id: string): Promise<RevertedFile[]> =>
  chatOfReply(id) ? [] : review(lastReplyOf(id), (chat) => listReverts(chat, true));

export const listUndoable = async (reviews: Reviews, id: string): Promise<RevertedFile[]> => [
  ...(await reviews.review(id, (chat) => listReverts(chat))),
  ...(await listEarlier(reviews, id)),
];

export async function undoAny(
  reviews: Reviews,
  id: string,
  items: ReviewUndo[],
): Promise<Awaited<ReturnType<typeof undoReview>>> {
  const earlier = new Set((await listEarlier(reviews, id)).map(({ snapshotId }) => snapshotId));
  const isEarlier = ({ snapshotId = "" }: ReviewUndo) => earlier.has(snapshotId);
  const own = items.filter((item) => !isEarlier(item));
  const others = items.filter(isEarlier);
  const results = own.length ? await reviews.decide(id, (chat) => undoReview(chat, own)) : [];
  if (!others.length) return results;
  const putBack = await reviews.decide(lastReplyOf(id), async (chat) => {
    const undone = await undoReview(chat, others);
    // The present reply didn't write them.
    for (const row of openRows(chat)) if (earlier.has(row.snapshotId)) await chat.snapshots.forget(row);
    return undone;
  });
  return [...results, ...putBack];
}
