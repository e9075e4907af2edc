import { keepFolder } from "./testFolder";

interface Kept {
  /** the commands that began since */
  users: number;
  /** a command of the task itself runs, and puts everything back at its end */
  isInUse: boolean;
  putBack: ReturnType<typeof keepFolder>;
}

/**
 * The tests of tasks that are being built, as they were before the commands that run now. An agent may format or clean
 * the whole project, and so change the tests of tasks that others work on. Commands overlap, so they share one memory of
 * a folder. Whoever may write there ends it.
 */
export class KeptTests {
  private readonly folders = new Map<string, Kept>();
  private readonly busy = new Map<string, number>();

  /** Runs a command that has no business in these folders. */
  async keep<T>(folders: readonly string[], run: () => Promise<T>): Promise<T> {
    const taken = await Promise.all(folders.map((folder) => this.take(folder)));
    try {
      return await run();
    } finally {
      for (const [index, folder] of folders.entries()) {
        if (!taken[index].isInUse) await this.putBack(folder, taken[index]);
        this.leave(folder, taken[index]);
      }
    }
  }

  /** Runs a command of the agent that must pass the folder's tests, and tells what it had changed there. */
  async keepFrom<T>(folder: string, run: () => Promise<T>) {
    const kept = await this.take(folder);
    kept.isInUse = true;
    const [outcome] = await Promise.allSettled([run()]);
    kept.isInUse = false;
    const changes = await (await kept.putBack)({ removesNew: true });
    this.leave(folder, kept);
    return { outcome, ...changes };
  }

  /** Runs the tests themselves: nothing is put back under them, or what they were at the time couldn't be told. */
  async use<T>(folder: string, run: () => Promise<T>): Promise<T> {
    this.busy.set(folder, (this.busy.get(folder) ?? 0) + 1);
    try {
      return await run();
    } finally {
      const others = (this.busy.get(folder) ?? 1) - 1;
      if (others) this.busy.set(folder, others);
      else this.busy.delete(folder);
    }
  }

  /** Runs what may change the folder. */
  write<T>(folder: string, run: () => Promise<T>): Promise<T> {
    return this.use(folder, run).finally(() => this.folders.delete(folder));
  }

  /** Undoes what the commands that run now have changed so far; nobody else's work is touched. */
  async putBack(folder: string, kept = this.folders.get(folder)): Promise<void> {
    if (kept && this.folders.get(folder) === kept && !this.busy.has(folder))
      await (await kept.putBack)({ removesNew: false });
  }

  private async take(folder: string): Promise<Kept> {
    const kept = this.folders.get(folder) ?? { users: 0, isInUse: false, putBack: keepFolder(folder) };
    this.folders.set(folder, kept);
    kept.users++;
    await kept.putBack;
    return kept;
  }

  private leave(folder: string, kept: Kept): void {
    if (--kept.users === 0 && this.folders.get(folder) === kept) this.folders.delete(folder);
  }
}
