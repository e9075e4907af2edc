import { readBaseline } from "./accepted";
import { readHash } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * Whether the file has anything to review and to revert, which can also be just its name. If the chat's changes were
 * committed, or somebody has taken them back, it hasn't.
 */
export async function isChanged(chat: ReviewedChat, row: Snapshot): Promise<boolean> {
  const present = await readHash(row.filePath);
  // The file may have been elsewhere for a moment, for example because of `git stash`.
  if (row.renamed && present !== null) return true;
  if (row.away !== undefined) return false;
  const baseline = await readBaseline(chat, row);
  // A file whose stored text is lost counts as changed, so that the user learns that it can't be reverted.
  const isLost = row.baselineExisted && !baseline;
  return isLost || row.decisions !== undefined || present !== (baseline?.hash ?? null);
}
