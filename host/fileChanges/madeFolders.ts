import { rmdir, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { isInside } from "../disk/followLinks";
import type { Snapshot } from "./snapshots";

/**
 * Returns the topmost of the file's folders that the chat makes for it, or has made for another file in `rows`. So the
 * folder can be removed with whichever of its files is reverted last. If a command of the chat has already made the file,
 * `since` is when the command began.
 */
export async function findMadeFolder(
  rows: readonly Snapshot[],
  filePath: string,
  since = Number.POSITIVE_INFINITY,
): Promise<string | undefined> {
  let made = rows.find(({ madeFolder }) => madeFolder && isInside(filePath, madeFolder))?.madeFolder;
  if (made) return made;
  const isNew = async (folder: string) => {
    const stats = await stat(folder).catch(() => null);
    return folder !== dirname(folder) && (stats === null || stats.birthtimeMs >= since);
  };
  for (let folder = dirname(filePath); await isNew(folder); folder = dirname(folder)) made = folder;
  return made;
}

/**
 * Removes the folders that were created for a file that is no longer there. A folder that contains something else stays.
 */
export async function removeMadeFolders({
  filePath,
  madeFolder,
}: Pick<Snapshot, "filePath" | "madeFolder">): Promise<void> {
  if (!madeFolder) return;
  try {
    for (let folder = dirname(filePath); isInside(folder, madeFolder); folder = dirname(folder))
      await rmdir(folder);
  } catch {
    // Something else is in this folder.
  }
}
