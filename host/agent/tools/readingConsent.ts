import { isChatArtifactPath, type PermissionInfo } from "../../../contract";
import { followLinks } from "../../disk/followLinks";
import { commonPlace } from "../paths/chatPaths";
import type { ToolContext } from "./tool";

/** The consent to read these places. Where some lie outside the project, it's for the folder that holds those. */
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
  // What the chat itself keeps needs no consent: a shortened result or an attachment has sent the model there.
  const places = await Promise.all(paths.map(followLinks));
  if (places.every((place) => isChatArtifactPath(place))) return undefined;
  return {
    type: "read_only",
    toolName,
    description: paths.map(files.label).join(", "),
    filepath: paths[0],
  };
}
