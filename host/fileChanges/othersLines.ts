import { type Content, readContent, reviewTextOf } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/** Indentation doesn't count, since many editors change it when they save a file. */
const linesIn = (text = ""): string[] => text.split("\n").map((line) => line.trim());

/** Notes the lines of the file that the chat hasn't written. Call this when somebody else has changed the file. */
export async function noteOthersLines(
  { snapshots }: ReviewedChat,
  row: Snapshot,
  current: Content | null,
): Promise<void> {
  const before = await readContent(snapshots.pathOf(row.snapshotId, "ownWritten"));
  const known = new Set(linesIn(before?.text));
  const added = linesIn(current?.text).filter((line) => !known.has(line));
  row.othersLines = [...new Set([...(row.othersLines ?? []), ...added])];
}

/**
 * Whether somebody else has written lines among those of the chat, and a revert would remove them. `next` is what the
 * revert leaves of the file, or null.
 */
export function losesOthersLines(
  { othersLines }: Snapshot,
  current: Content | null,
  next: string | Buffer | null,
): boolean {
  if (!othersLines) return false;
  const present = new Set(linesIn(current?.text));
  const left = new Set(linesIn(reviewTextOf(Buffer.from(next ?? "")).text));
  return othersLines.some((line) => present.has(line) && !left.has(line));
}
