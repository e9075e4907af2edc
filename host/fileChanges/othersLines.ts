import { sentencesOf } from "../../contract/textChanges";
import { type Content, readContent, reviewTextOf } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * Splits a text into lines, and a paragraph into sentences. Indentation doesn't count, since many editors change it when
 * they save a file.
 */
const linesIn = (text = ""): string[] => sentencesOf(text).map((line) => line.trim());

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
 * Returns the lines that somebody else has written among those of the chat, and that a revert would remove. `next` is
 * what the revert leaves of the file, or null.
 */
function findLostLines(
  { othersLines }: Snapshot,
  current: Content | null,
  next: string | Buffer | null,
): string[] {
  if (!othersLines) return [];
  const present = new Set(linesIn(current?.text));
  const left = new Set(linesIn(reviewTextOf(Buffer.from(next ?? "")).text));
  return othersLines.flatMap(linesIn).filter((line) => present.has(line) && !left.has(line));
}

export const losesOthersLines = (...revert: Parameters<typeof findLostLines>): boolean =>
  findLostLines(...revert).length > 0;

/** In prose, a paragraph or list item makes sense without the others. Code needs all that belongs to a change. */
const PROSE = /\.(md|markdown|txt|rst)$/i;
/** With so few unchanged lines between them, changes belong together, as in a list that was put in another order. */
const NEAR_LINES = 1;

/** No text contains these characters. */
const MARK = "\0\uE000";

/**
 * Returns what is left of a text if a revert takes back only those changes of the chat in which nobody else has written.
 * Returns null if there are none.
 */
export async function revertAroundOthers(
  { withOthersChanges }: ReviewedChat,
  row: Snapshot,
  current: Content | null,
  next: string | Buffer | null,
): Promise<string | null> {
  const reverted = reviewTextOf(Buffer.from(next ?? ""));
  if (!PROSE.test(row.filePath) || !current?.isExact || !reverted.isExact) return null;
  const lost = new Set(findLostLines(row, current, next));
  const mark = (piece: string) => (lost.has(piece.trim()) ? piece.replace(/\S/, `${MARK}$&`) : piece);
  // With the mark, the lines count as changed since, so the merge leaves them.
  const marked = sentencesOf(current.text).map(mark).join("").slice(1);
  const merged = await withOthersChanges(reverted.text, current.text, marked, true, {
    nearLines: NEAR_LINES,
  });
  const text = merged?.replaceAll(MARK, "") ?? null;
  return text === current.text ? null : text;
}
