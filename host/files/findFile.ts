import { lstatSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { identityOf } from "../disk/identityOf";

/** A file in the trash counts as deleted. The other folders can hold more files than the whole rest, and none of the user's. */
const LEFT_OUT = /^(\.?Trash(-\d+)?|\.git|node_modules)$/;

/**
 * Searches `tops` and their subfolders for a file that was moved, and returns its path. Other hidden folders are searched
 * too. This runs in a thread of its own, so it can use synchronous reads, which are faster.
 */
export function findFile(identity: string, tops: readonly string[]): string | undefined {
  const folders = new Set(tops);
  for (const folder of folders) {
    try {
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        const path = join(folder, entry.name);
        if (entry.isDirectory() && !LEFT_OUT.test(entry.name)) folders.add(path);
        const stats = entry.isFile() && lstatSync(path, { bigint: true, throwIfNoEntry: false });
        if (stats && identityOf(stats) === identity) return path;
      }
    } catch {
      // The folder is missing, or can't be read.
    }
  }
  return undefined;
}
