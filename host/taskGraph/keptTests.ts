import type { DagTestResult } from "../../contract";
import type { TellUser } from "../windows/tellUser";
import { keepFolder } from "./testFolder";

/**
 * The remembered content of a task's test folder. It's used to restore the folder if a command of another task changes
 * it.
 */
interface Kept {
  /** how many running commands and test runs use this record */
  users: number;
  /** whether a command of another task has started, which may have changed the folder */
  isExposed: boolean;
  /** how many running commands and test runs may change the folder; it isn't restored before they end */
  holders: number;
  /** a promise of the function that restores the folder; it resolves when the content is remembered */
  putBack: ReturnType<typeof keepFolder>;
}

/**
 * If a command of another task changes the tests while they run, they are run again. They are run at most this many
 * times.
 */
const MOST_RUNS = 3;

/**
 * Several agents work on tasks in the same project, and each task has a folder with its own tests. If a command of one
 * task changes the tests of another, for example by formatting the whole project, this restores them.
 */
export class KeptTests {
  private readonly folders = new Map<string, Kept>();

  constructor(private readonly tellUser: TellUser) {}

  /** Runs a command, and undoes its changes in these test folders of other tasks. */
  async keep<T>(folders: readonly string[], run: () => Promise<T>): Promise<T> {
    const taken = await Promise.all(folders.map((folder) => this.take(folder)));
    for (const kept of taken) kept.isExposed = true;
    try {
      return await run();
    } finally {
      for (const [index, folder] of folders.entries()) {
        await this.putBack(folder, taken[index]);
        this.leave(folder, taken[index]);
      }
    }
  }

  /**
   * Runs a command of the agent that has to pass the tests in this folder. If the command changes the folder, the
   * changes are undone and returned.
   */
  async keepFrom<T>(folder: string, run: () => Promise<T>) {
    const kept = await this.take(folder);
    // Undoes earlier changes by other tasks' commands, so that this command isn't blamed for them.
    await this.putBack(folder, kept);
    const [outcome] = await Promise.allSettled([this.hold(kept, run)]);
    const changes = await (await kept.putBack)();
    this.leave(folder, kept);
    return { outcome, ...changes };
  }

  /** Runs a task's tests. If another task's command changed them meanwhile, they are restored and run again. */
  async judge(folder: string, run: () => Promise<DagTestResult>): Promise<DagTestResult> {
    const kept = await this.take(folder);
    try {
      for (let runs = 1; ; runs++) {
        await this.putBack(folder, kept);
        const result = await this.hold(kept, run);
        // Files that the run has added, such as snapshots, belong to the tests from now on.
        if (result.testFiles && !result.changedTests) kept.putBack = keepFolder(folder, this.tellUser);
        if (!result.changedTests || !kept.isExposed || runs === MOST_RUNS) return result;
      }
    } finally {
      await this.putBack(folder, kept);
      this.leave(folder, kept);
    }
  }

  /** Runs a command that may change the folder, and keeps its changes. */
  async write<T>(folder: string, run: () => Promise<T>): Promise<T> {
    const kept = await this.take(folder);
    return this.hold(kept, run).finally(() => this.forget(folder));
  }

  /** Forgets the remembered content of a folder, so that the folder stays as it is now. */
  forget(folder = ""): void {
    this.folders.delete(folder);
  }

  /** Undoes the changes of other tasks' commands, unless something that may change the folder is still running. */
  async putBack(folder: string, kept = this.folders.get(folder)): Promise<void> {
    if (kept?.isExposed && !kept.holders && this.folders.get(folder) === kept) await (await kept.putBack)();
  }

  private async hold<T>(kept: Kept, run: () => Promise<T>): Promise<T> {
    kept.holders++;
    try {
      return await run();
    } finally {
      kept.holders--;
    }
  }

  private async take(folder: string): Promise<Kept> {
    const kept = this.folders.get(folder) ?? {
      users: 0,
      isExposed: false,
      holders: 0,
      putBack: keepFolder(folder, this.tellUser),
    };
    this.folders.set(folder, kept);
    kept.users++;
    await kept.putBack;
    return kept;
  }

  private leave(folder: string, kept: Kept): void {
    if (--kept.users === 0 && this.folders.get(folder) === kept) this.folders.delete(folder);
  }
}
