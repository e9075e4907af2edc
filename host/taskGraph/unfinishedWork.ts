import {
  isTerminalDagStatus,
  type PlannedTask,
  type RevertResult,
  type ReviewSnapshotEntry,
} from "../../contract";
import type { FileChanges } from "../fileChanges/fileChanges";
import { listChanges } from "../fileChanges/listChanges";
import { revertAll } from "../fileChanges/revertFile";

/**
 * What a task's agents change in the project is unfinished until the task's tests pass, since they may replace working
 * code by stubs first. Unfinished changes aren't committed automatically, and they are taken back if the task ends.
 */
export class UnfinishedWork {
  constructor(private readonly fileChanges: Pick<FileChanges, "decide" | "review">) {}

  /** Lists the files with unfinished changes, except those in which the user has accepted them. */
  async filesOf(tasks: readonly PlannedTask[]): Promise<string[]> {
    const changes = await Promise.all(tasks.map(({ firstChildId }) => this.changesOf(firstChildId)));
    return changes.flat().flatMap(({ completed, filePath }) => (completed ? [] : filePath));
  }

  /** From now on, the task's changes count as finished. The returned function lists the changed files. */
  finish(task: PlannedTask): () => Promise<string[]> {
    const { firstChildId } = task;
    task.firstChildId = undefined;
    return async () => (await this.changesOf(firstChildId)).map(({ filePath }) => filePath);
  }

  /**
   * Takes back the unfinished changes of those tasks that haven't ended yet. Files stay as they are if they may also
   * hold changes by somebody else that can't be told apart.
   */
  async takeBack(tasks: Iterable<PlannedTask>): Promise<RevertResult[]> {
    const results: RevertResult[] = [];
    for (const { firstChildId, status } of tasks) {
      if (!firstChildId || isTerminalDagStatus(status)) continue;
      const ofTask = await this.fileChanges.decide(firstChildId, async (chat) => {
        // This notes what others have changed since the agents' last write, so that it stays.
        await listChanges(chat);
        return revertAll(chat, true);
      });
      results.push(...ofTask);
    }
    return results;
  }

  private async changesOf(firstChildId: string | undefined): Promise<ReviewSnapshotEntry[]> {
    return firstChildId ? (await this.fileChanges.review(firstChildId, listChanges)).entries : [];
  }
}
