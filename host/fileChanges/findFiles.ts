import { lstatSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { identityOf } from "../disk/identityOf";

/** A file in the trash counts as deleted. The other folders can hold more files than the whole rest, and none of the user's. */
const LEFT_OUT = /^(\.?Trash(-\d+)?|\.git|node_modules)$/;

/**
 * Searches `tops` and their subfolders for files that were moved, and returns their paths by their identities. Other hidden
 * folders are searched too. This runs in a thread of its own, so it can use synchronous reads, which are faster.
 */
export function findFiles(identities: readonly string[], tops: readonly string[]): Map<string, string> {
  const sought = new Set(identities);
  const found = new Map<string, string>();
  const folders = new Set(tops);
  for (const folder of folders) {
    try {
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        const path = join(folder, entry.name);
        if (entry.isDirectory() && !LEFT_OUT.test(entry.name)) folders.add(path);
        const stats = entry.isFile() && lstatSync(path, { bigint: true, throwIfNoEntry: false });
        if (stats && sought.delete(identityOf(stats))) found.set(identityOf(stats), path);
        if (!sought.size) return found;
      }
    } catch {
      // The folder is missing, or can't be read.
    }
  }
  return found;
}
