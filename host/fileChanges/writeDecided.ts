import type { DecidedFile, DecidedFiles } from "../../contract";
import { expectFolder } from "../disk/readFile";
import { expectText, writeProjectFile } from "../disk/writeFile";
import type { FileChanges } from "./fileChanges";

/** Writes a file with the user's decision on a reply's edits applied, unless somebody has changed it meanwhile. */
export async function writeDecided(
  fileChanges: Pick<FileChanges, "writeForChat" | "writeForUser">,
  { project, chatId }: DecidedFiles,
  { filePath, write: wanted, isOfTool }: DecidedFile,
): Promise<void> {
  if (!wanted) return;
  const { before, content } = wanted;
  await expectFolder(project);
  const write = () => writeProjectFile(filePath, content, { check: () => expectText(filePath, before) });
  // Edits by tools count as the chat's. Edits that a reply only proposes in its text are written when the user accepts
  // them, so they count as the user's.
  return isOfTool
    ? fileChanges.writeForChat({ chatId, filePath, content }, write)
    : fileChanges.writeForUser(filePath, write);
}
