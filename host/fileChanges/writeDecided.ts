import type { DecidedFile, DecidedFiles } from "../../contract";
import { assertFolder } from "../disk/assertFolder";
import { writeText } from "../disk/writeFile";
import type { FileChanges } from "./fileChanges";

/**
 * Called when the user has accepted or rejected a reply's edits to a file. Writes the file with that decision applied.
 * Throws if somebody else has changed the file in the meantime.
 */
export async function writeDecided(
  fileChanges: Pick<FileChanges, "writeForChat" | "writeForUser">,
  { project, chatId }: DecidedFiles,
  { filePath, write: wanted, isOfTool }: DecidedFile,
): Promise<void> {
  if (!wanted) return;
  const { before, content } = wanted;
  // The write would make a missing folder again.
  await assertFolder(project);
  const write = async () => {
    await writeText(filePath, content, before);
  };
  // An edit that a tool made counts as the chat's change. Other edits were only proposed in the reply's text. They are
  // written now because the user accepted them, so they count as the user's change.
  return isOfTool
    ? fileChanges.writeForChat({ chatId, filePath, content }, write)
    : fileChanges.writeForUser(filePath, write);
}
