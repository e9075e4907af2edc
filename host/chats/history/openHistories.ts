import { join, relative } from "node:path";
import { ignoreMissing } from "../../storage/ignoreMissing";
import { History } from "./history";
import { HistoryFile } from "./historyFile";
import type { HistoryState } from "./historyState";

export const HISTORY_FILE = "history.jsonl";

/** When the histories in memory take more than this, those that nobody uses are dropped. */
const MAX_BYTES = 256 * 1024 * 1024;
/** A history counts as resting when it wasn't used for this long. */
const REST_MS = 15 * 60_000;
/**
 * Resting histories may fill this part of `MAX_BYTES`. Some are kept, so that a history's file can be written again if
 * the user deletes it.
 */
const RESTING_SHARE = 1 / 8;

interface OpenHistory {
  opened: Promise<History>;
  history?: History;
  users: number;
  usedAt: number;
}

/**
 * A chat's history contains its messages. This keeps histories in memory, so that their files needn't be read at each
 * use. The histories that were used longest ago are dropped first.
 */
export class OpenHistories {
  /** maps a chat's folder to its history; the one that was used last is at the end */
  private readonly open = new Map<string, OpenHistory>();

  constructor(
    private readonly reportDamage: (what: string) => void,
    private readonly maxBytes = MAX_BYTES,
    /** what has to be done to a chat's folder before its history is read */
    private readonly prepare: (folder: string) => Promise<unknown> = async () => {},
    /**
     * Called with the path of a history's file if that file was deleted or replaced. The function finds out
     * whether the chat's folder was moved, and then calls `noteGone`.
     */
    private readonly lookFor: (path: string) => void = () => {},
  ) {}

  /** Runs `work` on a chat's history, which stays open until `work` is done. */
  async use<Result>(folder: string, work: (history: History) => Promise<Result>): Promise<Result> {
    const entry = this.open.get(folder) ?? this.start(folder);
    this.open.delete(folder);
    this.open.set(folder, entry);
    entry.users++;
    try {
      return await work(await entry.opened);
    } finally {
      entry.users--;
      entry.usedAt = performance.now();
      this.closeUnused();
    }
  }

  /** Reads a history. If its file was replaced, for example by a backup, the new file is read. */
  async read(folder: string): Promise<HistoryState> {
    const entry = this.open.get(folder);
    const isReplaced = await entry?.history?.isReplaced();
    if (isReplaced && entry?.users === 0 && this.open.get(folder) === entry) this.open.delete(folder);
    return this.use(folder, (history) => history.read());
  }

  private start(folder: string): OpenHistory {
    const opened = this.prepare(folder).then(() =>
      History.open(new HistoryFile(join(folder, HISTORY_FILE), this.reportDamage, this.lookFor)),
    );
    const entry: OpenHistory = { opened, users: 0, usedAt: 0 };
    opened.then(
      (history) => {
        entry.history = history;
      },
      () => this.open.delete(folder),
    );
    return entry;
  }

  private closeUnused(): void {
    let bytes = 0;
    for (const { history } of this.open.values()) bytes += history?.size ?? 0;
    const oldest = performance.now() - REST_MS;
    for (const [folder, { history, users, usedAt }] of this.open) {
      if (bytes <= this.maxBytes * (usedAt > oldest ? 1 : RESTING_SHARE)) return;
      if (users > 0 || !history || history.isBusy) continue;
      this.open.delete(folder);
      bytes -= history.size;
    }
  }

  /**
   * Runs `step`, which removes a chat's folder and returns whether it did. If so, all work that still waits for the
   * history fails, so that it can't make the folder again.
   */
  async end(folder: string, step: (now: HistoryState | null) => Promise<boolean>): Promise<void> {
    const isReadable = await this.use(folder, async () => true).catch(() => false);
    if (!isReadable) return void (await step(null));
    await this.use(folder, (history) =>
      history.end(async (now) => {
        const isGone = await step(now);
        if (isGone) this.open.delete(folder);
        return isGone;
      }),
    );
  }

  /** Saves the histories in the folder `parent` and drops them from memory. Called before the folder is removed. */
  async forget(parent: string): Promise<void> {
    // A history can't be saved if the user has deleted its file. That must not keep the others from being saved.
    await this.flush(parent, ignoreMissing);
    this.noteGone(parent);
  }

  /**
   * Drops the histories in `parent`, which was removed or moved to `to`. A moved history that still has something to
   * write is kept.
   */
  noteGone(parent: string, to?: string): void {
    for (const [folder, entry] of [...this.open]) {
      if (!folder.startsWith(join(parent, "/"))) continue;
      this.open.delete(folder);
      const place = to && join(to, relative(parent, folder));
      if (place && entry.history?.follow(join(place, HISTORY_FILE))) this.open.set(place, entry);
    }
  }

  async flush(parent: string, failed?: (error: NodeJS.ErrnoException) => void): Promise<void> {
    const folders = [...this.open.keys()].filter((folder) => folder.startsWith(join(parent, "/")));
    await Promise.all(folders.map((folder) => this.use(folder, (history) => history.flush()).catch(failed)));
  }
}
