import { isChatArtifactPath, type PermissionInfo } from "../../../contract";
import { isInside } from "../paths/chatPaths";
import type { ToolContext } from "./tool";

/** What reading these places asks for: the folder, when one of them lies outside the project. */
export async function readingConsent(
  toolName: string,
  paths: string[],
  { paths: files, projectDir }: ToolContext,
): Promise<PermissionInfo | undefined> {
  // The model was sent there itself: by a shortened result, or by an attachment.
  if (paths.every((path) => isInside(path, projectDir) && isChatArtifactPath(path))) return undefined;
  for (const path of paths)
    if (await files.isExternal(path))
      return { type: "directory", directory: path, operation: "read", isExternal: true };
  return {
    type: "read_only",
    toolName,
    description: paths.map(files.label).join(", "),
    filepath: paths[0],
  };
}
