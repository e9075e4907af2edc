import { isChatArtifactPath, type PermissionInfo } from "../../../contract";
import { followLinks } from "../../disk/followLinks";
import { commonPlace } from "../paths/chatPaths";
import type { ToolContext } from "./tool";

/**
 * The consent that reading these places needs, if any. When some lie outside the project, it covers the folder that
 * holds them all.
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
  // A chat's own files need no consent, such as attachments and the full text of shortened results.
  const places = await Promise.all(paths.map(followLinks));
  if (places.every((place) => isChatArtifactPath(place))) return undefined;
  return {
    type: "read_only",
    toolName,
    description: paths.map(files.label).join(", "),
    filepath: paths[0],
  };
}
