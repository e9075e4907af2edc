import { dirname, sep } from "node:path";
import type { FileChange, FileTreeNode } from "../../../contract";
import { readTreeText } from "../../../contract/treeText";
import { isInside } from "../../disk/followLinks";
import { statsOf } from "../../disk/statsOf";
import { readTree } from "../project/readTree";

interface Counted {
  count: number;
  /** the size and the modification time that the file had when it was counted */
  version: string;
}

export type Counts = Map<string, number>;

/** Counting pauses after this time, so that its thread can answer other requests. */
const SLICE_MS = 50;
/** Counts are reported at most this often, since Vantre's window sorts its file tree after each report. */
const REPORT_MS = 500;

/**
 * Counts the tokens of a project's files. Ignored files, such as those in `node_modules`, aren't counted. A folder's
 * count is the sum of the files in it.
 */
export class ProjectTokens {
  private readonly files = new Map<string, Counted>();
  private readonly sums: Counts = new Map();

  constructor(
    private readonly root: string,
    private readonly countFile: (path: string) => number,
    private readonly onCounts: (counts: Counts, progress: number) => void,
  ) {}

  forget(): void {
    this.files.clear();
    this.sums.clear();
  }

  /** Counts new and changed files. */
  async countAll(): Promise<void> {
    const paths = filesOf(readTreeText(readTree(this.root)));
    const there = new Set(paths);
    let changed: Counts = new Map();
    for (const path of [...this.files.keys()]) if (!there.has(path)) this.keep(path, null, changed);
    let sliceEnd = Date.now() + SLICE_MS;
    let nextReport = Date.now() + REPORT_MS;
    for (const [done, path] of paths.entries()) {
      this.count(path, changed);
      if (Date.now() < sliceEnd) continue;
      await new Promise((resolve) => setImmediate(resolve));
      sliceEnd = Date.now() + SLICE_MS;
      if (Date.now() < nextReport) continue;
      this.onCounts(changed, done / paths.length);
      changed = new Map();
      nextReport = Date.now() + REPORT_MS;
    }
    this.onCounts(changed, 1);
  }

  /** Updates the counts after changes of files. Ignored files have no count, and changes of them are skipped. */
  update(changes: FileChange[]): void {
    const changed: Counts = new Map();
    for (const { type, path } of changes) {
      if (type === "addFile" || this.files.has(path)) this.count(path, changed);
      else if (type === "delete")
        for (const file of [...this.files.keys()]) if (file.startsWith(path + sep)) this.count(file, changed);
    }
    if (changed.size > 0) this.onCounts(changed, 1);
  }

  *below(folder: string): Iterable<[string, number]> {
    for (const [path, { count }] of this.files) if (isInside(path, folder)) yield [path, count];
    for (const [path, sum] of this.sums) if (isInside(path, folder)) yield [path, sum];
  }

  private count(path: string, changed: Counts): void {
    const stats = statsOf(path);
    if (!stats?.isFile()) return this.keep(path, null, changed);
    const version = `${stats.size} ${stats.mtimeMs}`;
    if (this.files.get(path)?.version !== version)
      this.keep(path, { count: this.countFile(path), version }, changed);
  }

  /** Stores a file's count, or removes it if `counted` is null. Also corrects the sums of the folders above. */
  private keep(path: string, counted: Counted | null, changed: Counts): void {
    const difference = (counted?.count ?? 0) - (this.files.get(path)?.count ?? 0);
    if (counted) this.files.set(path, counted);
    else if (!this.files.delete(path)) return;
    changed.set(path, counted?.count ?? 0);
    for (let folder = dirname(path); folder.length >= this.root.length; folder = dirname(folder)) {
      const sum = (this.sums.get(folder) ?? 0) + difference;
      this.sums.set(folder, sum);
      changed.set(folder, sum);
      if (folder === dirname(folder)) break;
    }
  }
}

const filesOf = (nodes: FileTreeNode[]): string[] =>
  nodes.flatMap(({ path, is_directory, isIgnored, children }) =>
    isIgnored ? [] : is_directory ? filesOf(children) : [path],
  );
