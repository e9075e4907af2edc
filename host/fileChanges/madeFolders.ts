import { rmdir, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { Snapshot } from "./snapshots";

/** The topmost folder that has to be made for the file. */
export async function findMissingFolder(filePath: string): Promise<string | undefined> {
  let missing: string | undefined;
  for (let folder = dirname(filePath); !(await stat(folder).catch(() => null)); folder = dirname(folder))
    missing = folder;
  return missing;
}

/** Removes the folders that were made for a deleted file, unless something else lies in them. */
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
