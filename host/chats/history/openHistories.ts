import { join, relative } from "node:path";
import { ignoreMissing } from "../ignoreMissing";
import { History } from "./history";
import { HistoryFile } from "./historyFile";
import type { HistoryState } from "./historyState";

export const HISTORY_FILE = "history.jsonl";

/** Histories stay in memory after use until they fill about this much. */
const MAX_BYTES = 256 * 1024 * 1024;
/** After this time without use, a history is at rest. */
const REST_MS = 15 * 60_000;
/**
 * The part of `MAX_BYTES` that resting histories may fill. Some are kept because a window may still show them: if
 * their files are cleaned away, they can be written anew from memory.
 */
const RESTING_SHARE = 1 / 8;

interface OpenHistory {
  opened: Promise<History>;
  /** set once it's read */
  history?: History;
  users: number;
  usedAt: number;
}

/** Opens each chat's history once, however many ask for it, and lets go of those not used for longest. */
export class OpenHistories {
  /** by the chat's folder; the one used last stands last */
  private readonly open = new Map<string, OpenHistory>();

  constructor(
    private readonly reportDamage: (what: string) => void,
    private readonly maxBytes = MAX_BYTES,
    /** what has to be done to a chat's folder before its history is read */
    private readonly prepare: (folder: string) => Promise<unknown> = async () => {},
    /** called with a history's path when its file is missing; whoever finds the folder elsewhere calls `noteGone` */
    private readonly lookFor: (path: string) => void = () => {},
  ) {}

  /** Runs `work` on a chat's history, which stays open for as long as that takes. */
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

  /** Reads a history, from the disk if its file was replaced, for example by a backup. */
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
   * Has `step` remove a chat's folder. If it answers true, work that still waits for the history fails, so that none
   * brings the folder back. `step` gets null if the history can't be read.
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

  /** Writes and lets go of the histories in `parent`, which is about to be taken away. */
  async forget(parent: string): Promise<void> {
    // A missing file is no failure: the user may have cleaned it away, and the others still have to be written.
    await this.flush(parent, ignoreMissing);
    this.noteGone(parent);
  }

  /**
   * Called when the folder `parent` is gone, or has moved to `to`. Its histories are dropped from memory, except that
   * those with unfinished writes go on in the new place.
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
