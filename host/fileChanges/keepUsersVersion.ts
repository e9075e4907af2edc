import { readFile, stat } from "node:fs/promises";
import { hostText } from "../../contract";
import { MADE_HERE, OWN_DOCUMENT, TEXT_DOCUMENT } from "../disk/documents";
import { keepVersion } from "../disk/keepVersion";
import { findRoot } from "./repositories";
import type { ReviewedChat } from "./reviewedChat";

/**
 * Whether the file is a document, of which earlier versions are kept beside it. In a repository, texts are part of the
 * program, and the review is enough for them. `roots` is that of `findRoot`.
 */
export async function isDocument(filePath: string, roots?: Parameters<typeof findRoot>[1]): Promise<boolean> {
  if (filePath.includes(MADE_HERE)) return true;
  return OWN_DOCUMENT.test(filePath) && !(TEXT_DOCUMENT.test(filePath) && (await findRoot(filePath, roots)));
}

/** Keeps the file as it is now beside it, and returns what `keepVersion` does. */
export const keepPresent = async (filePath: string) =>
  keepVersion(filePath, await readFile(filePath), (await stat(filePath)).mtimeMs);

/**
 * Call this before a decision of the user replaces what they have written in a file. Keeps a document as it is now, and
 * tells the user. Returns the path of that version, or nothing for any other file, which must then be left alone.
 */
export async function keepUsersVersion(
  { tellUser }: ReviewedChat,
  filePath: string,
): Promise<string | undefined> {
  if (!(await isDocument(filePath))) return undefined;
  const kept = await keepPresent(filePath);
  tellUser(hostText("versionKept", kept), undefined, kept.path);
  return kept.path;
}
