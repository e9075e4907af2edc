import { readHash } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * Whether the file has anything to review and to revert, which can also be just its name. If the chat's changes were
 * committed, or somebody has taken them back, it hasn't.
 */
export async function isChanged({ snapshots }: ReviewedChat, row: Snapshot): Promise<boolean> {
  const { snapshotId, baselineExisted, decisions, renamed, away } = row;
  const present = await readHash(row.filePath);
  // The file may have been elsewhere for a moment, for example because of `git stash`.
  if (renamed && renamed.from !== renamed.to && present !== null) return true;
  if (away !== undefined) return false;
  const baseline = baselineExisted ? await readHash(snapshots.pathOf(snapshotId, "baseline")) : null;
  // A file whose stored text is lost counts as changed, so that the user learns that it can't be reverted.
  const isLost = baselineExisted && baseline === null;
  return isLost || decisions !== undefined || present !== baseline;
}
