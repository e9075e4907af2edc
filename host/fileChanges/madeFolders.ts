import { rmdir, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { Snapshot } from "./snapshots";

/**
 * Returns the topmost folder that must be created before the file can be written, or undefined if all its folders
 * exist.
 */
export async function findMissingFolder(filePath: string): Promise<string | undefined> {
  let missing: string | undefined;
  for (let folder = dirname(filePath); !(await stat(folder).catch(() => null)); folder = dirname(folder))
    missing = folder;
  return missing;
}

/**
 * Removes the folders that were created for a file that is now deleted. A folder that contains something else stays.
 */
export async function removeMadeFolders({ filePath, madeFolder }: Snapshot): Promise<void> {
  if (!madeFolder) return;
  for (let folder = dirname(filePath); folder.startsWith(madeFolder); folder = dirname(folder))
    if (
      !(await rmdir(folder).then(
        () => true,
        () => false,
      ))
    )
      return;
}
