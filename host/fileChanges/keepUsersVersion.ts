import { readFile, stat } from "node:fs/promises";
import { hostText } from "../../contract";
import { keepVersion } from "../disk/keepVersion";
import { isDocument } from "./isDocument";
import type { ReviewedChat } from "./reviewedChat";

/**
 * Call this before a decision of the user replaces what they have written in a file. Keeps a document as it is now, and
 * tells the user. Returns the path of that version, or nothing for any other file, which must then be left alone.
 */
export async function keepUsersVersion(
  { tellUser }: ReviewedChat,
  filePath: string,
): Promise<string | undefined> {
  if (!(await isDocument(filePath))) return undefined;
  const [content, { mtimeMs }] = await Promise.all([readFile(filePath), stat(filePath)]);
  const kept = await keepVersion(filePath, content, mtimeMs);
  tellUser(hostText("versionKept", kept), undefined, kept.path);
  return kept.path;
}
