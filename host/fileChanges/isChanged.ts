import { readBaseline } from "./accepted";
import { readHash } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * Whether the file has anything to review and to revert, which can also be just its name. If the chat's changes were
 * committed, or somebody has taken them back, it hasn't.
 */
export async function isChanged(chat: ReviewedChat, row: Snapshot): Promise<boolean> {
  if (row.away !== undefined) return false;
  const baseline = await readBaseline(chat, row);
  // A file whose stored text is lost counts as changed, so that the user learns that it can't be reverted.
  const isLost = row.baselineExisted && !baseline;
  const isKnown = isLost || row.decisions !== undefined || row.renamed !== undefined;
  return isKnown || (await readHash(row.filePath)) !== (baseline?.hash ?? null);
}
