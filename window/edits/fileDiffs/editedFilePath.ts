import { isAbsolutePath } from "../../core";
import { isPathInside, pathSep } from "../../files";
import { isOfTool } from "./chatDiffs";
import type { FileDiffId } from "./types";

/**
 * The full path of an edited file. Tools give full paths, also outside the project. Edits in a reply's text give paths
 * relative to the project's folder, even if they begin with a separator.
 */
export function editedFilePath(
  projectPath: string | null | undefined,
  diffId: Pick<FileDiffId, "filepath" | "toolCallId">,
): string {
  const { filepath } = diffId;
  if (!projectPath || isPathInside(filepath, projectPath, pathSep)) return filepath;
  if (isOfTool(diffId) && isAbsolutePath(filepath)) return filepath;
  return projectPath + (/^[\\/]/.test(filepath) ? "" : pathSep) + filepath;
}
