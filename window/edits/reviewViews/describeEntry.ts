import type { ReviewSnapshotEntry } from "../../../contract";
import { pathBaseName, toSlashRelativePath } from "../../files";

/** Where the file is, or the folder that was moved with it. If the chat has also deleted the file, this is where it was. */
const placeOf = ({ filePath, moved, currentContent }: ReviewSnapshotEntry): string =>
  (currentContent === null ? moved?.from : moved?.to) ?? filePath;

export const nameOf = (entry: ReviewSnapshotEntry): string => pathBaseName(placeOf(entry));

/**
 * The file's path within the project. Of a moved or renamed file or folder, the former path comes first, and the new name
 * alone follows if the folder is the same.
 */
export function titleOf(entry: ReviewSnapshotEntry, projectPath: string | null): string {
  const { moved, currentContent } = entry;
  const pathOf = (path: string) => toSlashRelativePath(projectPath, path);
  if (!moved || currentContent === null) return pathOf(placeOf(entry));
  const [from, to] = [pathOf(moved.from), pathOf(moved.to)];
  const folderOf = (path: string) => path.slice(0, path.lastIndexOf("/") + 1);
  return `${from} → ${folderOf(from) === folderOf(to) ? pathBaseName(to) : to}`;
}

/** Whether the chat has made the file, so that a revert deletes it. */
export const isNewFile = ({ baselineExisted, currentContent }: ReviewSnapshotEntry): boolean =>
  !baselineExisted && currentContent !== null;

export function statusOf(entry: ReviewSnapshotEntry) {
  const { baselineContent, currentContent, moved } = entry;
  if (currentContent === null) return "fileBrowser:review.fileStatus.deleted";
  if (isNewFile(entry)) return "fileBrowser:review.fileStatus.newFile";
  if (moved && baselineContent === currentContent) return "fileBrowser:review.fileStatus.moved";
  return "fileBrowser:review.fileStatus.editedFile";
}
