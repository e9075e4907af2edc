import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { openCommandChanges } from "../../host/agent/changes/commandChanges";
import type { FileChanges } from "../../host/fileChanges/fileChanges";
import { shellIn } from "./repository";
import { threadsInPlace } from "./threadsInPlace";

const opened = new WeakMap<FileChanges, ReturnType<typeof openCommandChanges>>();

/**
 * Runs a command as a chat's agent does, with all that happens before and after it. `meanwhile` is called when it has
 * run, but before its end is noticed.
 */
export async function runForChat(
  fileChanges: FileChanges,
  folder: string,
  chatId: string,
  command: string,
  meanwhile = async () => {},
): Promise<string> {
  const dataDir = join(folder, ".vantre", "data");
  await mkdir(dataDir, { recursive: true });
  const documents =
    opened.get(fileChanges) ?? openCommandChanges(dataDir, () => {}, fileChanges, threadsInPlace);
  opened.set(fileChanges, documents);
  const { beginCommand } = await documents;
  await fileChanges.beginCommand(chatId);
  const end = await beginCommand({ id: "project", folder }, command, chatId);
  shellIn(folder)(command);
  await meanwhile();
  const told = await end();
  await fileChanges.checkAfterCommand(chatId);
  return told;
}
