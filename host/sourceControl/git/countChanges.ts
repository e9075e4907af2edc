import { runGit } from "../../system/git/runGit";

export interface ChangeCounts {
  /** files that differ from the last commit */
  dirtyFileCount: number;
  /** files and whole folders that Git doesn't know */
  untrackedFileCount: number;
}

export async function countChanges(repository: string): Promise<ChangeCounts> {
  const status = await runGit("unasked", repository, ["status", "--porcelain", "--no-renames", "-z"]);
  const entries = status.split("\0").filter(Boolean);
  const untrackedFileCount = entries.filter((entry) => entry.startsWith("??")).length;
  return { dirtyFileCount: entries.length - untrackedFileCount, untrackedFileCount };
}
