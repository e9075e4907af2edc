import { readFile } from "node:fs/promises";
import { parse } from "node:path";
import { isTerminalDagStatus, type PlannedTask, type RevertResult } from "../../contract";
import { isAcceptedInPart } from "../fileChanges/accepted";
import type { FileChanges } from "../fileChanges/fileChanges";
import { listChanges } from "../fileChanges/listChanges";
import { revertAll } from "../fileChanges/revertFile";
import { type ReviewedChat, unrevertedRows } from "../fileChanges/reviewedChat";
import type { Snapshot } from "../fileChanges/snapshots";
import { deleteTests, isTest, TEST_SOURCE } from "./testFolder";

/**
 * What a task's agents change in the project is unfinished until the task's tests pass, since they may replace working
 * code by stubs first. Unfinished changes aren't committed automatically, and they are taken back if the task ends.
 * But if the user has accepted or committed a part of them, all are the user's from then on.
 */
export class UnfinishedWork {
  /** the files that finished tasks have changed */
  private readonly finished = new Set<string>();

  constructor(private readonly fileChanges: Pick<FileChanges, "decide" | "review">) {}

  /** Lists the files with unfinished changes, except those in which the user has accepted them. */
  async filesOf(tasks: readonly PlannedTask[]): Promise<string[]> {
    const rows = await Promise.all(tasks.map((task) => this.rowsOf(reviewOf(task))));
    return rows.flat().flatMap(({ completed, filePath }) => (completed ? [] : filePath));
  }

  /** From now on, the task's changes count as finished. Returns the changed files. */
  async finish(task: PlannedTask): Promise<string[]> {
    const { firstChildId } = task;
    task.firstChildId = undefined;
    const files = (await this.rowsOf(firstChildId)).map(({ filePath }) => filePath);
    for (const file of files) this.finished.add(file);
    return files;
  }

  /** Takes back the unfinished changes of those tasks that haven't ended yet, and deletes their tests. */
  async takeBack(tasks: Iterable<PlannedTask>): Promise<RevertResult[]> {
    const results: RevertResult[] = [];
    for (const task of tasks) {
      const review = reviewOf(task);
      if (review)
        results.push(
          ...(await this.fileChanges.decide(review, (chat) =>
            takeBackTask(chat, task.testDir, this.finished),
          )),
        );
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

/** What the user has written in the same files stays, and the new files if finished tasks need one of them. */
async function takeBackTask(
  chat: ReviewedChat,
  testDir: string | undefined,
  finished: ReadonlySet<string>,
): Promise<RevertResult[]> {
  // This notes what others have changed since the agents' last write.
  const { entries } = await listChanges(chat);
  const added = unrevertedRows(chat).filter(({ baselineExisted }) => !baselineExisted);
  const continued = new Set(
    (await isOneNeeded(added, finished)) ? added.filter(({ filePath }) => !isTest(filePath)) : [],
  );
  // Without the agents' lines, the user's lines in a new file would make no sense. So the file stays whole.
  for (const row of added) if (!(await chat.isLeftByPlan(row))) continued.add(row);
  // What the user has kept may need any of the agents' changes, so all of them stay.
  const results = isKeptInPart(chat)
    ? [...new Set([...chat.snapshots.kept, ...entries.map(({ filePath }) => filePath)])].map((filePath) => ({
        reverted: false,
        filePath,
        previousOnDiskContent: null,
      }))
    : await revertAll(chat, true, 0, continued);
  // The tests could never pass any more. If they were committed, the review doesn't take them back.
  const isOfUser = [...continued].some(({ filePath }) => isTest(filePath) && TEST_SOURCE.test(filePath));
  if (testDir && !isOfUser) await deleteTests(testDir).catch(() => {});
  return results;
}

/** Whether finished tasks have changed one of these files, or name one, as an import does. */
async function isOneNeeded(files: readonly Snapshot[], finished: ReadonlySet<string>): Promise<boolean> {
  if (files.some(({ filePath }) => finished.has(filePath))) return true;
  const texts = await Promise.all([...finished].map((path) => readFile(path, "utf8").catch(() => "")));
  const words = new Set(texts.flatMap((text) => text.match(/[\w-]+/g) ?? []));
  return files.some(({ filePath }) => !isTest(filePath) && words.has(parse(filePath).name));
}

/** Whether the user has accepted or committed changes of the agents. */
const isKeptInPart = (chat: ReviewedChat): boolean =>
  ![...chat.snapshots.kept].every(isTest) ||
  unrevertedRows(chat).some((row) => !isTest(row.filePath) && (row.completed || isAcceptedInPart(row)));

/** The files that still hold changes after `takeBack`, without the tests. */
export const leftChanged = (results: readonly RevertResult[]): string[] =>
  results.flatMap(({ reverted, filePath }) => (reverted || !filePath || isTest(filePath) ? [] : filePath));

/** Tells the model and the user of these files. */
export const sayLeft = (left: readonly string[]): string =>
  left.length
    ? ` Unfinished changes by agents stay in ${left.join(", ")}. Keep these files, since what the user or other tasks have written there may be nowhere else. Working code may be missing there; the chats of the task's agents show what they have changed.`
    : "";
