import { forgetReviewed } from "./accepted";
import { noteMixedWork } from "./noteWork";
import { type ReviewedChat, readHashes, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/** The hash that each file had when somebody else's change to it was last reported. */
const told = new WeakMap<Snapshot, string | null>();

/**
 * Looks for new changes in the files that a chat has changed earlier, and tells Vantre's windows of them. Reverted
 * files are left out. The `reason` is "currentChatWrite" after a command of the chat, and "externalChange" if somebody
 * else may have changed the files.
 *
 * A change by somebody else is reported only once. For this, `told` holds the hash that each file had at its last
 * report.
 */
export async function noticeChanges(
  chat: ReviewedChat,
  reason: "currentChatWrite" | "externalChange",
): Promise<void> {
  let changed = false;
  for (const [row, hash] of await readHashes(unrevertedRows(chat))) {
    // The change that was reported is gone again, for example after `git stash pop`.
    if (hash === row.lastSeen && told.delete(row)) changed = true;
    const isKnown =
      reason === "currentChatWrite" && !row.completed && row.written !== undefined
        ? hash === row.written
        : hash === row.lastSeen || told.get(row) === hash;
    if (isKnown || chat.beingWritten.has(row)) continue;
    changed = true;
    if (reason === "currentChatWrite") await noteMixedWork(chat, row);
    else told.set(row, hash);
    if (row.completed) await forgetReviewed(chat, row);
    chat.fileCaptured(row.filePath, reason);
  }
  if (!changed) return;
  await chat.saveAndTell();
}
