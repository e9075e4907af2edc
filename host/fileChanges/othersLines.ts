import { hasWord, sentencesOf } from "../../contract/sentences";
import { type Content, type ReviewText, readContent, readHash, reviewTextOf } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";

/**
 * Returns how often each line of a text stands in it, or each sentence of a paragraph. Indentation doesn't count, since many
 * editors change it when they save a file.
 */
function countLines(text = ""): Map<string, number> {
  const counts = new Map<string, number>();
  for (const line of sentencesOf(text).filter(hasWord))
    counts.set(line.trim(), (counts.get(line.trim()) ?? 0) + 1);
  return counts;
}

/** stands for a file that didn't exist */
const NO_TEXT = { text: "", isExact: true };

/**
 * Returns the chat's text from before others changed the file, and the baseline of that time. Copies of both are kept for the
 * next time. A formatter's work on the chat's lines is no change of others, so the text has these lines as they are now. It has
 * none of the chat's changes that are undone in `current`.
 */
export async function readOwn(
  { snapshots, threads }: ReviewedChat,
  row: Snapshot,
  current: ReviewText | null,
): Promise<{ written: string; baseline: string } | null> {
  const { snapshotId, baselineExisted } = row;
  if (!row.own) {
    const last = snapshots.pathOf(snapshotId, "written");
    const former = snapshots.pathOf(snapshotId, "baseline");
    // Of a deleted file or one that isn't text, there is no copy, or only an old one.
    if (!row.written || (await readHash(last)) !== row.written) return null;
    if (baselineExisted && !(await readHash(former))) return null;
    await snapshots.keep(snapshotId, "ownWritten", last);
    if (baselineExisted) await snapshots.keep(snapshotId, "ownBaseline", former);
    row.own = { baselineExisted };
  }
  const written = await readContent(snapshots.pathOf(snapshotId, "ownWritten"));
  const baseline = row.own.baselineExisted
    ? await readContent(snapshots.pathOf(snapshotId, "ownBaseline"))
    : NO_TEXT;
  if (!baseline?.isExact || !written?.isExact || !current?.isExact) return null;
  const texts = [current.text, written.text, baseline.text] as const;
  return { written: await threads.run(fileChangeTasks.ownText, ...texts), baseline: baseline.text };
}

/**
 * Notes the lines of the file that the chat hasn't written. Call this when somebody else has changed the file. A line that
 * was there before the chat's changes too is noted several times, so that a revert leaves each of them.
 */
export async function noteOthersLines(
  chat: ReviewedChat,
  row: Snapshot,
  current: Content | null,
): Promise<void> {
  const own = await readOwn(chat, row, current);
  const [written, before] = [countLines(own?.written), countLines(own?.baseline)];
  const lines = countLines(row.othersLines?.join("\n"));
  for (const [line, count] of countLines(current?.text)) {
    const added = count - (written.get(line) ?? 0);
    if (added > 0) lines.set(line, added + (before.get(line) ?? 0));
  }
  if (lines.size > 0)
    row.othersLines = [...lines].flatMap(([line, count]) => Array<string>(count).fill(line));
}

/**
 * Whether a revert would remove lines that somebody else has written among those of the chat. `next` is what the revert
 * leaves of the file, or null.
 */
export function losesOthersLines(
  { othersLines }: Snapshot,
  current: Content | null,
  next: string | Buffer | null,
): boolean {
  if (!othersLines) return false;
  const present = countLines(current?.text);
  const left = countLines(reviewTextOf(Buffer.from(next ?? "")).text);
  return [...countLines(othersLines.join("\n"))].some(
    ([line, count]) => Math.min(count, present.get(line) ?? 0) > (left.get(line) ?? 0),
  );
}
