import { basename } from "node:path";
import type { DecidedFile, DecidedFiles } from "../../contract";
import { isFolder, readText } from "../files/disk/readFile";
import { writeProjectFile } from "../files/disk/writeFile";
import type { FileChanges } from "./fileChanges";

/** Writes a file as the user's decision on a reply's edits leaves it, unless somebody else was faster. */
export async function writeDecided(
  fileChanges: Pick<FileChanges, "writeForChat" | "writeForUser">,
  { project, chatId }: DecidedFiles,
  { filePath, write: wanted, isOfTool }: DecidedFile,
): Promise<void> {
  if (!wanted) return;
  const { before, content } = wanted;
  // Or its folder would be made anew, with nothing but this file in it.
  if (!(await isFolder(project)))
    throw Object.assign(new Error(`ENOENT: ${project} is no longer there.`), { code: "ENOENT" });
  const check = async () => {
    if ((await readText(filePath)) !== before)
      throw new Error(`${basename(filePath)} has changed meanwhile.`);
  };
  const write = () => writeProjectFile(filePath, content, { check });
  return isOfTool
    ? fileChanges.writeForChat({ chatId, filePath, content }, write)
    : fileChanges.writeForUser(filePath, write);
}
