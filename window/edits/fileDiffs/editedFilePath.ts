import { isLegacyToolCallId } from "../../chat";
import { isAbsolutePath } from "../../core";
import { isPathInside, pathSep } from "../../files";
import type { FileDiffId } from "./types";

/**
 * Where an edited file lies. Tools name files in full, also outside the project. An edit that stands in a reply's text
 * names its file from the project's folder, even with a separator before it.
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
