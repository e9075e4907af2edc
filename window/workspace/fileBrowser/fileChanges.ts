import type { FileChange } from "../../../contract";
import { pathSep } from "../../files";

/** A change on disk that the tree doesn't show yet. */
export interface PendingFileChange {
  type: Exclude<FileChange["type"], "change">;
  path: string;
  /** the project that was open at the time */
  root: string;
}

/** Looks up the path's folders. Comparing it with every deleted path would block the window after a large change. */
function isBelowOne(path: string, folders: ReadonlySet<string>): boolean {
  for (let end = path.lastIndexOf(pathSep); end > 0; end = path.lastIndexOf(pathSep, end - 1))
    if (folders.has(path.slice(0, end))) return true;
  return false;
}

export function withoutDeleted(paths: ReadonlySet<string>, changes: readonly PendingFileChange[]): string[] {
  const deleted = new Set(changes.flatMap(({ type, path }) => (type === "delete" ? path : [])));
  return [...paths].filter((path) => !deleted.has(path) && !isBelowOne(path, deleted));
}
