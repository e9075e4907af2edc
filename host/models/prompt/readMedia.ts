import { readFile, realpath } from "node:fs/promises";
import { basename, join } from "node:path";
import type { MediaSource } from "../../../contract";

export type MediaFolder = (projectPath: string, chatId: string) => string;

/** Returns an attachment's bytes as base64. Undefined if the chat's media folder doesn't hold the file. */
export async function readMedia(source: MediaSource, mediaFolder: MediaFolder): Promise<string | undefined> {
  if (source.type === "base64") return source.data;
  const { projectPath, chatId, mediaRef } = source;
  if (!mediaRef || basename(mediaRef) !== mediaRef) return undefined;
  try {
    const folder = await realpath(mediaFolder(projectPath, chatId));
    const path = join(folder, mediaRef);
    // Symbolic links aren't followed, since they could lead to any file of the user.
    if ((await realpath(path)) !== path) return undefined;
    return await readFile(path, "base64");
  } catch {
    return undefined;
  }
}
