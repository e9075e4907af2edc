import { createHash } from "node:crypto";
import { writeProjectFile } from "../files/disk/writeFile";
import { removeMadeFolders } from "./madeFolders";
import { readContent } from "./readContent";
import { hashOf, type ReviewedChat } from "./reviewedChat";
import { noteOwnWrite } from "./setOthersAside";
import type { Snapshot } from "./snapshots";

interface ReviewWrite {
  /** null deletes the file */
  content: string | Buffer | null;
  mode?: number;
  /** what the snapshot becomes with it */
  becomes: Pick<Snapshot, "decisions" | "reverted">;
}

/**
 * Writes a file for the review. What the snapshot becomes is stored first, so that a host that was killed in
 * between finds out which of both the file is.
 */
export async function writeNoted(
  { snapshots }: ReviewedChat,
  row: Snapshot,
  { content, mode, becomes }: ReviewWrite,
): Promise<void> {
  const hash = content === null ? null : createHash("sha256").update(content).digest("hex");
  row.underWay = { hash, ...becomes };
  try {
    await snapshots.save();
    await writeProjectFile(row.filePath, content, { mode });
  } finally {
    row.underWay = undefined;
  }
  if (content === null) await removeMadeFolders(row);
  Object.assign(row, becomes);
}

/** Takes up the writes that a killed host began: each was made whole, or not at all. */
export async function settleWrites(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  const cutOff = snapshots.rows.filter(({ underWay }) => underWay);
  for (const row of cutOff) {
    const { hash, decisions, reverted } = row.underWay as NonNullable<Snapshot["underWay"]>;
    row.underWay = undefined;
    if (hashOf(await readContent(row.filePath)) !== hash) continue;
    const isNews = hash !== row.lastSeen && Boolean(reverted) !== Boolean(row.reverted);
    if (isNews) snapshots.noteReview(row.filePath, !reverted);
    Object.assign(row, { decisions, reverted });
    await noteOwnWrite(chat, row);
  }
  if (cutOff.length) await snapshots.save();
}
