/**
 * A chat has two reviews: one of all its changes, and one of the changes in its last reply. What the user decides in one of
 * them is noted in the other.
 */

import { inEncodingOf } from "../disk/writeFile";
import {
  isAcceptedInPart,
  noteOutcome,
  readAccepted,
  readBaseline,
  readWritten,
  setAccepted,
  settleDecisions,
} from "./accepted";
import { noteOthersWork, noteOwnWrite } from "./noteWork";
import type { Reviews } from "./openReviews";
import { readHash, reviewTextOf } from "./readContent";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { fileChangeTasks } from "./threadTasks";
import { chatOf } from "./whichReview";

/**
 * Runs `work` on the review `id`. It accepts or reverts changes, and writes some of `files` for that. Until it has ended,
 * nothing else can use the other review, which would take these writes for somebody else's.
 */
export const decideInBoth = <Result>(
  { reviewBoth }: Reviews,
  id: string,
  files: ReadonlySet<string>,
  work: (chat: ReviewedChat) => Promise<Result>,
  isUntold: boolean,
): Promise<Result> =>
  reviewBoth(chatOf(id), async (both) => {
    const [chat, reply] = both.values();
    if (id !== chatOf(id)) {
      // First notes what others have changed in the files so far. Whatever is different afterwards must come from `work`.
      for (const row of unrevertedRows(chat)) if (files.has(row.filePath)) await noteOthersWork(chat, row);
      await keepAccepted(reply, chat);
      const result = await work(reply);
      await noteInChat(chat, files, isUntold);
      return result;
    }
    const result = await work(chat);
    if (reply) await noteInReply(reply, chat);
    if (isUntold) {
      for (const { filePath } of chat.justDecided) chat.snapshots.dropNews(filePath);
      await chat.snapshots.save();
    }
    chat.justDecided.clear();
    return result;
  });

/**
 * In the review of the whole chat, the user can accept some changes in a file. This adds them to the file's baseline in the
 * review of the last reply, so that reverting the reply keeps them.
 */
async function keepAccepted(reply: ReviewedChat, chat: ReviewedChat): Promise<void> {
  const inPart = unrevertedRows(chat).filter((row) => !row.completed && isAcceptedInPart(row));
  for (const row of unrevertedRows(reply)) {
    const known = inPart.find(({ filePath }) => filePath === row.filePath);
    if (!known || row.completed) continue;
    await noteOthersWork(reply, row);
    const [baseline, before] = [await readBaseline(reply, row), await readBaseline(chat, known)];
    const accepted = reviewTextOf(Buffer.from((await readAccepted(chat, known)) ?? ""));
    const texts = [baseline?.text ?? "", before?.text ?? "", accepted.text] as const;
    const merged = await chat.threads.run(fileChangeTasks.withOthersChanges, ...texts);
    // The reply has changed lines again that an earlier one had changed. The file then stays as it is.
    if (merged === null) row.completed = true;
    else await setAccepted(reply, row, await inEncodingOf(row.filePath, merged));
  }
}

/** Notes in the review of the whole chat what was written because of a decision on the last reply. */
async function noteInChat(chat: ReviewedChat, files: ReadonlySet<string>, isUntold: boolean): Promise<void> {
  for (const row of unrevertedRows(chat)) {
    const before = row.written;
    if (!files.has(row.filePath) || before === undefined) continue;
    if ((await readHash(row.filePath)) === before) continue;
    // Changes that the user has accepted stay accepted. The user has to decide again on all other changes.
    if (row.completed) await setAccepted(chat, row, await readWritten(chat, row));
    else await settleDecisions(chat, row);
    Object.assign(row, { completed: false, decisions: undefined });
    await noteOwnWrite(chat, row);
    if (!isUntold) await noteOutcome(chat, row, before);
    chat.fileCaptured(row.filePath, "currentChatWrite");
  }
  await chat.saveAndTell();
}

/**
 * Notes in the review of the last reply what the user has decided in that of the whole chat. If they later revert the
 * reply, this only changes files on which they haven't decided, or not on all changes.
 */
async function noteInReply(reply: ReviewedChat, { justDecided }: ReviewedChat): Promise<void> {
  const byPath = new Map([...justDecided].map((row) => [row.filePath, row]));
  let isKnown = false;
  for (const row of unrevertedRows(reply)) {
    const known = byPath.get(row.filePath);
    if (!known) continue;
    row.lastSeen = known.lastSeen;
    row.completed = known.completed || Boolean(known.reverted);
    isKnown = true;
  }
  if (isKnown) await reply.saveAndTell();
}
