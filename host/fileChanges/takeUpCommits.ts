import { listSteps } from "../system/git/automaticCommits";
import { pathInGit } from "../system/git/pathInGit";
import { readCommitted } from "../system/git/readCommitted";
import { readBaseline, readWritten, setAccepted, settleDecisions } from "./accepted";
import { addToBaseline, noteOthersWork, noteWhatIsLeft } from "./noteWork";
import { holdsConflict, readContent, reviewTextOf } from "./readContent";
import { findRoot, readHeadOf } from "./repositories";
import { hashOf, isChanged, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";

/** Where the file is, and then where it was before, the latest place first. Git is given one path on each line. */
const pathsOf = ({ filePath, formerPaths = [] }: Snapshot): string[] =>
  [filePath, ...formerPaths.toReversed()].filter((path) => !path.includes("\n"));

const NO_COMMIT = "0".repeat(40);

/** Files under review whose repository has new commits since the place `from` in Git's log. `to` is the latest one. */
interface Committed {
  root: string;
  from: string;
  to: string;
  rows: Snapshot[];
}

/**
 * The user reviews the changes that a chat has made. If they commit some of these changes, this marks them as accepted.
 * What was committed automatically stays under review, since that doesn't show what the user thinks.
 */
export async function takeUpCommits(chat: ReviewedChat): Promise<void> {
  if (chat.runningCommands > 0) return;
  const groups = new Map<string, Committed>();
  /** each repository's latest commit, so that Git is asked only once */
  const latest = new Map<string, string | null>();
  const roots = new Map<string, Promise<string | undefined>>();
  for (const row of unrevertedRows(chat)) {
    const isSettled = row.head === undefined || row.written === undefined || row.completed;
    if (isSettled || chat.beingWritten.has(row) || !pathsOf(row).length) continue;
    const root = await findRoot(row.filePath, roots);
    if (!root) continue;
    const head = latest.has(root) ? latest.get(root) : await readHeadOf(root).catch(() => null);
    latest.set(root, head ?? null);
    if (!head || head === row.head) continue;
    const from = row.head ?? NO_COMMIT;
    const group = groups.get(from + root) ?? { root, from, to: head, rows: [] };
    groups.set(from + root, group);
    group.rows.push(row);
  }
  if (!groups.size) return;
  const taken = new Set<Snapshot>();
  for (const { root, from, to, rows } of groups.values()) {
    for (const { commits, isAutomatic } of await listSteps(root, from, to)) {
      const names = rows.map((row) =>
        pathsOf(row).flatMap((path) => commits.map((commit) => `${commit}:${pathInGit(root, path)}`)),
      );
      const texts = await readCommitted(root, names.flat());
      for (const [index, row] of rows.entries()) {
        const ofRow = texts.splice(0, names[index].length);
        // If neither commit has the file in its present place, it was moved later.
        while (ofRow.length > 2 && !ofRow[0] && !ofRow[1]) ofRow.splice(0, 2);
        const [before, after] = ofRow;
        if (!(await takeUp(chat, row, before, after, isAutomatic))) continue;
        taken.add(row);
        chat.snapshots.kept.add(row.filePath);
        chat.fileCaptured(row.filePath, "externalChange");
      }
    }
    for (const row of rows) {
      row.head = to;
      await noteOthersWork(chat, row);
      // Any other row may be as before because its changes were reverted, and that can still be undone.
      if (taken.has(row) && row.away === undefined && !(await isChanged(chat, row)))
        await chat.snapshots.forget(row);
    }
  }
  await chat.snapshots.save();
  if (taken.size > 0) chat.changed();
}

/**
 * Marks the committed changes in one file as accepted: they're added to the baseline. The commit can also hold lines of the
 * user, so it's added to the text that the chat has written too. What has changed since is found by comparing the file with
 * that text. Returns whether the review now shows something else.
 */
async function takeUp(
  chat: ReviewedChat,
  row: Snapshot,
  before: Buffer | null,
  after: Buffer | null,
  isAutomatic: boolean,
): Promise<boolean> {
  const [previous, committed] = [before, after].map((bytes) => bytes && reviewTextOf(bytes));
  const [reviewed, current] = [await readBaseline(chat, row), await readContent(row.filePath)];
  // Git commits nothing while it has conflicts. So the commit has settled them, also where it left the file as it was.
  const isSettled = holdsConflict(reviewed) && !holdsConflict(committed) && !holdsConflict(current);
  const former = isSettled ? reviewed : previous;
  if (hashOf(former) === hashOf(committed)) return false;
  // An automatic commit takes the whole file. So what the user commits after it are only changes of their own.
  row.isAutoCommitted ||= isAutomatic || undefined;
  if (row.isAutoCommitted) return false;
  await settleDecisions(chat, row);
  const { snapshots, threads } = chat;
  // The chat's changes can be gone from the file, for example with `git stash`.
  const isOther = current && hashOf(current) !== row.written;
  if (isOther && (await addToBaseline(chat, row, current)) === current.text) await noteOthersWork(chat, row);
  if (row.away !== undefined) {
    // The chat's changes aren't in the file, but may have been committed on another branch. They're accepted then.
    const others = row.own && committed ? await addToBaseline(chat, row, committed) : null;
    const isWithThem = others !== null && others !== committed?.text;
    if (isWithThem || hashOf(committed) === row.away) row.away = row.own = row.renamed = undefined;
    return false;
  }
  // The file is as committed, or was so before the user went on.
  if ([row.written, hashOf(current)].includes(hashOf(committed))) {
    await setAccepted(chat, row, after);
    row.written = hashOf(committed);
    return true;
  }
  const baseline = await readBaseline(chat, row);
  const written = row.written ? await readContent(snapshots.pathOf(row.snapshotId, "written")) : null;
  if (!written?.isExact || !committed?.isExact || baseline?.isExact === false) return false;
  // On Windows, Git usually stores "\r\n" as "\n".
  const [wanted, earlier] = [committed.text, former?.text ?? ""].map((text) => {
    const isConverted = written.text.includes("\r\n") && !text.includes("\r");
    return isConverted ? text.replaceAll("\n", "\r\n") : text;
  });
  /** Where both have changed the same, the text becomes as in `winner`. */
  const merge = (text: string, winner: string) =>
    threads.run(fileChangeTasks.withOthersChanges, text, earlier, winner, true);
  const reviewedText = baseline?.text ?? "";
  const accepted = (await merge(reviewedText, wanted)) ?? reviewedText;
  const present = (await merge(wanted, written.text)) ?? written.text;
  if (present !== written.text) await noteWhatIsLeft(chat, row, present);
  await setAccepted(chat, row, accepted === present ? await readWritten(chat, row) : accepted);
  return accepted !== baseline?.text;
}
