import type { ReviewSnapshotEntry } from "../../../contract";
import { pathBaseName, toSlashRelativePath } from "../../files";

/** The file's name, or that of the folder that was moved with it. */
export const nameOf = ({ filePath, moved }: ReviewSnapshotEntry): string =>
  pathBaseName(moved?.to ?? filePath);

/** The file's path within the project. Of a moved or renamed file or folder, the former path comes first. */
export function titleOf({ filePath, moved }: ReviewSnapshotEntry, projectPath: string | null): string {
  const paths = moved ? [moved.from, moved.to] : [filePath];
  return paths.map((path) => toSlashRelativePath(projectPath, path)).join(" → ");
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
