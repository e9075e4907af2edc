import type { DagTestResult } from "../../contract";
import { keepFolder } from "./testFolder";

interface Kept {
  /** how many commands and test runs still need to know how the folder was */
  users: number;
  /** a command of another task has begun, and may have changed the folder */
  isExposed: boolean;
  /** how many running commands and test runs may change the folder; nothing is put back until they end */
  holders: number;
  putBack: ReturnType<typeof keepFolder>;
}

/** How often the tests run at most. A command of another task can spoil a run, and the next one too. */
const MOST_RUNS = 3;

/**
 * Protects the tests of tasks that are being built: a command of another task's agent may format or clean the whole
 * project. Each folder of tests is remembered before a command runs, and put back after it. Commands that overlap share
 * one memory of the folder.
 */
export class KeptTests {
  private readonly folders = new Map<string, Kept>();

  /** Runs a command, and undoes what it changed in these folders of other tasks. */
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

  /** Runs a command of the agent that must pass the folder's tests. Its changes there are undone, and listed. */
  async keepFrom<T>(folder: string, run: () => Promise<T>) {
    const kept = await this.take(folder);
    // Changes that others have made before must not be blamed on this command.
    await this.putBack(folder, kept);
    const [outcome] = await Promise.allSettled([this.hold(kept, run)]);
    const changes = await (await kept.putBack)();
    this.leave(folder, kept);
    return { outcome, ...changes };
  }

  /**
   * Runs a task's tests. Nothing is put back meanwhile, or it would be unclear which version of them ran. If another
   * task's command changed the tests during the run, they run again.
   */
  async judge(folder: string, run: () => Promise<DagTestResult>): Promise<DagTestResult> {
    const kept = await this.take(folder);
    try {
      for (let runs = 1; ; runs++) {
        await this.putBack(folder, kept);
        const result = await this.hold(kept, run);
        // What the run has added, such as snapshots, belongs to the tests from now on.
        if (result.testFiles && !result.changedTests) kept.putBack = keepFolder(folder);
        if (!result.changedTests || !kept.isExposed || runs === MOST_RUNS) return result;
      }
    } finally {
      await this.putBack(folder, kept);
      this.leave(folder, kept);
    }
  }

  /** Runs something that is allowed to change the folder, so its changes stay. */
  async write<T>(folder: string, run: () => Promise<T>): Promise<T> {
    const kept = await this.take(folder);
    return this.hold(kept, run).finally(() => this.forget(folder));
  }

  /** Forgets how a folder was, so that the changes made since then stay. */
  forget(folder = ""): void {
    this.folders.delete(folder);
  }

  /** Undoes what other tasks' commands have changed in the folder, unless one of the `holders` is at work. */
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
      putBack: keepFolder(folder),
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
