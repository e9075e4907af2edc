import type { ReviewSnapshotEntry } from "../../../contract";
import { pathBaseName, toSlashRelativePath } from "../../files";

/** Where the file is, or the folder that was moved with it. If the chat has also deleted the file, this is where it was. */
const placeOf = ({ filePath, moved, currentContent }: ReviewSnapshotEntry): string =>
  (currentContent === null ? moved?.from : moved?.to) ?? filePath;

export const nameOf = (entry: ReviewSnapshotEntry): string => pathBaseName(placeOf(entry));

const pathsOf = (entry: ReviewSnapshotEntry, projectPath: string | null): string[] => {
  const { moved, currentContent } = entry;
  const paths = moved && currentContent !== null ? [moved.from, moved.to] : [placeOf(entry)];
  return paths.map((path) => toSlashRelativePath(projectPath, path));
};

/** Where a text keeps its line breaks, the new path is on a line of its own. */
const ARROW = " →\n";

/** The file's path within the project. Of a moved or renamed file or folder, the former path comes first. */
export const fullTitleOf = (...of: Parameters<typeof pathsOf>): string => pathsOf(...of).join(ARROW);

/** As `fullTitleOf`, but without the folder that the former and the new path have in common. */
export function titleOf(...of: Parameters<typeof pathsOf>): string {
  const paths = pathsOf(...of);
  // No path contains "\0".
  const shared = /^(.*\/).*\0\1/s.exec(paths.join("\0"))?.[1] ?? "";
  return paths.map((path) => path.slice(shared.length)).join(ARROW);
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
