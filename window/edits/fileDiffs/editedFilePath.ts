import { isLegacyToolCallId } from "../../chat";
import { isAbsolutePath } from "../../core";
import { isPathInside, pathSep } from "../../files";
import type { FileDiffId } from "./types";

/**
 * The full path of an edited file. Tools give full paths, also outside the project. Edits in a reply's text give paths
 * relative to the project's folder, even if they begin with a separator.
 */
export function editedFilePath(
  projectPath: string | null | undefined,
  { filepath, toolCallId }: Pick<FileDiffId, "filepath" | "toolCallId">,
): string {
  const isOfTool = Boolean(toolCallId) && !isLegacyToolCallId(toolCallId);
  if (!projectPath || isPathInside(filepath, projectPath, pathSep) || (isOfTool && isAbsolutePath(filepath)))
    return filepath;
  return projectPath + (/^[\\/]/.test(filepath) ? "" : pathSep) + filepath;
}
