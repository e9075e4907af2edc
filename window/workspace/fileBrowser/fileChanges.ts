import type { FileChange } from "../../../contract";
import { pathBaseName, pathSep } from "../../files";

/** A change on disk that the tree doesn't show yet. */
export interface PendingFileChange {
  type: Exclude<FileChange["type"], "change">;
  path: string;
  /** the project that was open at the time */
  root: string;
}

const deletedIn = (changes: readonly PendingFileChange[]): ReadonlySet<string> =>
  new Set(changes.flatMap(({ type, path }) => (type === "delete" ? path : [])));

/** Looks up the path's folders. Comparing it with every deleted path would block the window after a large change. */
function isBelowOne(path: string, folders: ReadonlySet<string>): boolean {
  for (let end = path.lastIndexOf(pathSep); end > 0; end = path.lastIndexOf(pathSep, end - 1))
    if (folders.has(path.slice(0, end))) return true;
  return false;
}

/**
 * Leaves out additions that a later change has undone, deletions inside a deleted folder, and the files in which macOS
 * keeps the look of a folder.
 */
export function effectiveChanges(changes: readonly PendingFileChange[]): PendingFileChange[] {
  const lastOfPath = new Map(changes.map((change) => [change.path, change]));
  const deleted = deletedIn(changes);
  return changes.filter((change) =>
    change.type === "delete"
      ? !isBelowOne(change.path, deleted)
      : lastOfPath.get(change.path) === change && pathBaseName(change.path) !== ".DS_Store",
  );
}

export function withoutDeleted(paths: ReadonlySet<string>, changes: readonly PendingFileChange[]): string[] {
  const deleted = deletedIn(changes);
  return [...paths].filter((path) => !deleted.has(path) && !isBelowOne(path, deleted));
}
