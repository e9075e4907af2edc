import { isTerminalDagStatus, type PlannedTask, type RevertResult, TEST_RUNS } from "../../contract";
import { isAcceptedInPart } from "../fileChanges/accepted";
import type { FileChanges } from "../fileChanges/fileChanges";
import { listChanges } from "../fileChanges/listChanges";
import { revertAll } from "../fileChanges/revertFile";
import { type ReviewedChat, unrevertedRows } from "../fileChanges/reviewedChat";
import type { Snapshot } from "../fileChanges/snapshots";

/**
 * What a task's agents change in the project is unfinished until the task's tests pass, since they may replace working
 * code by stubs first. Unfinished changes aren't committed automatically, and they are taken back if the task ends.
 * But if the user has accepted, committed or changed a part of them, all are the user's from then on.
 */
export class UnfinishedWork {
  constructor(private readonly fileChanges: Pick<FileChanges, "decide" | "review">) {}

  /** Lists the files with unfinished changes, except those in which the user has accepted them. */
  async filesOf(tasks: readonly PlannedTask[]): Promise<string[]> {
    const rows = await Promise.all(tasks.map((task) => this.rowsOf(reviewOf(task))));
    return rows.flat().flatMap(({ completed, filePath }) => (completed ? [] : filePath));
  }

  /** From now on, the task's changes count as finished. The returned function lists the changed files. */
  finish(task: PlannedTask): () => Promise<string[]> {
    const { firstChildId } = task;
    task.firstChildId = undefined;
    return async () => (await this.rowsOf(firstChildId)).map(({ filePath }) => filePath);
  }

  /**
   * Takes back the unfinished changes of those tasks that haven't ended yet. Files stay as they are if they may also
   * hold changes by somebody else that can't be told apart.
   */
  async takeBack(tasks: Iterable<PlannedTask>): Promise<RevertResult[]> {
    const results: RevertResult[] = [];
    for (const task of tasks) {
      const review = reviewOf(task);
      if (!review) continue;
      const ofTask = await this.fileChanges.decide(review, async (chat) => {
        // This notes what others have changed since the agents' last write, so that it stays.
        const { entries } = await listChanges(chat);
        const changed = entries.map(({ filePath }) => filePath);
        // What the user has written or kept may need any of the agents' changes, so all of them stay.
        return (await hasGoneOn(chat, changed))
          ? [...new Set([...chat.snapshots.kept, ...changed])].map((filePath) => ({
              reverted: false,
              filePath,
              previousOnDiskContent: null,
            }))
          : revertAll(chat, true);
      });
      results.push(...ofTask);
    }
    return results;
  }

  /** Includes files from which the agents' changes are gone, since the user may just have renamed them. */
  private async rowsOf(review: string | undefined): Promise<Snapshot[]> {
    return review ? this.fileChanges.review(review, async (chat) => unrevertedRows(chat)) : [];
  }
}

const reviewOf = ({ firstChildId, status }: PlannedTask): string | undefined =>
  isTerminalDagStatus(status) ? undefined : firstChildId;

/** Test runs write among the tests, so changes there say nothing about the user. */
const isTest = (path: string): boolean => path.replaceAll("\\", "/").includes(`/${TEST_RUNS}`);

/**
 * Whether the user has accepted or committed changes of the agents, or anybody but a plan's agents has changed one of these
 * files after them.
 */
async function hasGoneOn(chat: ReviewedChat, filePaths: readonly string[]): Promise<boolean> {
  if (![...chat.snapshots.kept].every(isTest)) return true;
  for (const row of unrevertedRows(chat)) {
    if (!filePaths.includes(row.filePath) || isTest(row.filePath)) continue;
    if (row.completed || isAcceptedInPart(row) || !(await chat.isLeftByPlan(row))) return true;
  }
  return false;
}

/** The files that still hold changes after `takeBack`, without the tests. */
export const leftChanged = (results: readonly RevertResult[]): string[] =>
  results.flatMap(({ reverted, isMixed, filePath }) =>
    (reverted && !isMixed) || !filePath || isTest(filePath) ? [] : filePath,
  );

/** Tells the model and the user of these files. */
export const sayLeft = (left: readonly string[]): string =>
  left.length ? ` Unfinished changes by agents stay in ${left.join(", ")}.` : "";
