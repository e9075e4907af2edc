import type { FileChange, FileTreeNode } from "../../../contract";
import { FileTreeOperations, pathBaseName, pathSep } from "../../files";

/** A change on disk that the tree doesn't show yet. */
export interface PendingFileChange {
  type: Exclude<FileChange["type"], "change">;
  path: string;
  /** the project that was open at the time */
  root: string;
}

/** Leaves out additions that a later change has undone, and deletions inside a deleted folder. */
export function effectiveChanges(changes: readonly PendingFileChange[]): PendingFileChange[] {
  const lastOfPath = new Map(changes.map((change) => [change.path, change]));
  const deleted = changes.flatMap(({ type, path }) => (type === "delete" ? path : []));
  const isCovered = (path: string) =>
    deleted.some((folder) => path.startsWith(folder.endsWith(pathSep) ? folder : folder + pathSep));
  return changes.filter((change) =>
    change.type === "delete" ? !isCovered(change.path) : lastOfPath.get(change.path) === change,
  );
}

const isShown = ({ type, path }: PendingFileChange) =>
  type === "delete" || pathBaseName(path) !== ".DS_Store";

export function applyToTree(tree: FileTreeNode[], changes: readonly PendingFileChange[]): FileTreeNode[] {
  let changed = tree;
  for (const { type, path, root } of changes.filter(isShown))
    changed =
      type === "delete"
        ? FileTreeOperations.removeFileFromTree(changed, path)
        : FileTreeOperations.addFileToTree(changed, root, path, type === "addDir");
  return changed;
}

export function withoutDeleted(paths: ReadonlySet<string>, changes: readonly PendingFileChange[]): string[] {
  const deleted = changes.flatMap(({ type, path }) => (type === "delete" ? path : []));
  return [...paths].filter(
    (path) => !deleted.some((gone) => path === gone || path.startsWith(gone + pathSep)),
  );
}
