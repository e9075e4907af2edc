import { isChatArtifactPath, type PermissionInfo } from "../../../contract";
import { followLinks } from "../../disk/followLinks";
import { commonPlace } from "../paths/chatPaths";
import type { ToolContext } from "./tool";

/**
 * Returns what the user is asked before these paths are read, if the chat's permission mode requires it. Returns
 * undefined if the user is never asked.
 */
export async function readingConsent(
  toolName: string,
  paths: string[],
  { paths: files }: ToolContext,
): Promise<PermissionInfo | undefined> {
  const outside: string[] = [];
  for (const place of await Promise.all(paths.map(files.placeOutside)))
    if (place !== null && !(await files.isOpenToRead(place))) outside.push(place);
  if (outside.length)
    return { type: "directory", directory: commonPlace(outside), operation: "read", isExternal: true };
  // The user is never asked about the attachments and long outputs of chats, even if they want to confirm every call.
  const places = await Promise.all(paths.map(followLinks));
  if (places.every((place) => isChatArtifactPath(place))) return undefined;
  return {
    type: "read_only",
    toolName,
    description: paths.map(files.label).join(", "),
    filepath: paths[0],
  };
}
