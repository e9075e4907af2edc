import { hostText } from "../../../contract";
import type { ValueChange } from "../../../contract/valueChange";
import { writeTrouble } from "../makeFolder";
import type { HistoryFile } from "./historyFile";
import { changeBetweenHistories, type HistoryContent, type HistoryState } from "./historyState";
import { type StoredChange, toStoredChange } from "./storedChange";

/** Returns the new content of the history, or undefined to change nothing. */
export type HistoryEdit = (now: HistoryState) => HistoryEditResult | undefined;

interface HistoryEditResult extends HistoryContent {
  /** how the history has changed; this is computed if it's missing */
  change?: ValueChange;
}

/** How many of the latest changes are remembered. A window of Vantre that has missed more gets the whole history. */
const REMEMBERED_CHANGES = 100;
const DISK_IS_AWAY = ["ENOENT", "ETIMEDOUT", "EIO", "ESTALE", "ENOTCONN"];
const DISK_TROUBLE = ["ENOSPC", "EDQUOT", "EROFS", "EACCES", ...DISK_IS_AWAY];
const TRY_AGAIN_MS = 2000;

/** One chat's history in memory. An edit takes effect after it's written to the file. */
export class History {
  private readonly latest: ValueChange[] = [];
  private work: Promise<unknown> = Promise.resolve();
  private waiting = 0;
  private isTidying = false;
  private hasEnded = false;
  private readonly unwritten: [HistoryState, StoredChange][] = [];
  private nextTry?: NodeJS.Timeout;

  private constructor(
    private readonly file: HistoryFile,
    private now: HistoryState,
  ) {}

  static async open(file: HistoryFile): Promise<History> {
    const history = new History(file, await file.read());
    history.tidy();
    return history;
  }

  get size(): number {
    return this.file.size;
  }

  get isBusy(): boolean {
    return this.waiting > 0 || this.isTidying || this.unwritten.length > 0;
  }

  /** Goes on writing at `path` after the file was moved there. Returns false if nothing is left to write. */
  follow(path: string): boolean {
    if (!this.isBusy) return false;
    this.file.path = path;
    return true;
  }

  /** Whether another program has replaced the history's file. Returns false while changes wait to be written. */
  async isReplaced(): Promise<boolean> {
    return !this.isBusy && (await this.file.isReplaced()) && !this.isBusy;
  }

  read(): Promise<HistoryState> {
    return this.inOrder(async () => this.now);
  }

  edit(edit: HistoryEdit): Promise<HistoryState> {
    return this.inOrder(async () => {
      const result = edit(this.now);
      if (!result) return this.now;
      const { activeBranchPath, messages, change = changeBetweenHistories(this.now, result) } = result;
      const next = { activeBranchPath, messages, revision: this.now.revision + 1 };
      const stored = toStoredChange(this.now, next, change);
      try {
        await this.catchUp();
        await this.file.add(next, stored);
      } catch (thrown) {
        const error = writeTrouble(thrown, this.file.path);
        const { code = "", message } = error;
        // If the disk can't be written now, a change that adds or removes messages fails. A change of existing messages
        // is kept in memory and written later, so that the reply that is just being written isn't lost.
        if (!DISK_TROUBLE.includes(code) || messages.length !== this.now.messages.length) throw error;
        if (this.unwritten.push([next, stored]) === 1) this.file.reportUnwritten(message);
        this.tryAgainSoon();
      }
      this.latest.push(change);
      if (this.latest.length > REMEMBERED_CHANGES) this.latest.shift();
      this.now = next;
      return next;
    });
  }

  /** Returns the changes from an older revision to `history`, or undefined if they aren't remembered any more. */
  changesUpTo(history: HistoryState, from: number): ValueChange[] | undefined {
    const newest = this.now.revision;
    const oldest = newest - this.latest.length;
    if (from < oldest || from > history.revision) return undefined;
    return this.latest.slice(from - oldest, history.revision - oldest);
  }

  /** Resolves when all edits so far are safely on the disk. */
  async flush(): Promise<void> {
    await this.inOrder(() => this.catchUp().then(() => this.file.flush()));
    this.tidy();
  }

  /**
   * Runs `step`, which removes the history's file. If `step` returns true, later edits fail, so that they don't make
   * the file again.
   */
  end(step: (now: HistoryState) => Promise<boolean>): Promise<void> {
    return this.inOrder(async () => {
      if (!(await step(this.now))) return;
      this.hasEnded = true;
      this.unwritten.length = 0;
    });
  }

  private async catchUp(): Promise<void> {
    for (; this.unwritten.length > 0; this.unwritten.shift()) await this.file.add(...this.unwritten[0]);
  }

  private tryAgainSoon(): void {
    if (this.nextTry || this.unwritten.length === 0) return;
    this.nextTry = setTimeout(() => {
      this.nextTry = undefined;
      this.inOrder(() => this.catchUp()).catch(() => this.tryAgainSoon());
    }, TRY_AGAIN_MS).unref();
  }

  private tidy(): void {
    if (!this.file.hasOutgrownItself || this.isTidying) return;
    this.isTidying = true;
    this.rewrite()
      .catch(() => {})
      .finally(() => {
        this.isTidying = false;
      });
  }

  private async rewrite(): Promise<void> {
    const history = this.now;
    const rewrite = await this.file.prepareRewrite(history);
    await this.inOrder(() =>
      this.now === history && this.unwritten.length === 0 ? rewrite.takePlace() : rewrite.drop(),
    );
  }

  private inOrder<Result>(step: () => Promise<Result>): Promise<Result> {
    this.waiting++;
    const result = this.work.then(() => {
      if (this.hasEnded) throw new Error(hostText("chatDeleted"));
      return step();
    });
    this.work = result.catch(() => {}).then(() => this.waiting--);
    return result;
  }
}
