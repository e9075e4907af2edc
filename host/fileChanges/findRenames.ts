import { stat } from "node:fs/promises";
import type { Threads } from "../threads/threads";
import type { Rename } from "./createRenames";
import type { GoneFile } from "./findMoved";
import { openRows, type ReviewedChat } from "./reviewedChat";
import { fileChangeTasks } from "./threadTasks";

/**
 * Returns which files under review the chat's command has renamed, for example with a script. `made` are the files that
 * are new since the command.
 */
export async function findRenames(
  chat: ReviewedChat,
  threads: Threads,
  made: readonly string[],
): Promise<Rename[]> {
  const rows = openRows(chat);
  const gone: GoneFile[] = [];
  for (const { filePath: path, written, snapshotId } of rows)
    if (written && !(await stat(path).catch(() => null)))
      gone.push({ path, hash: written, copy: chat.snapshots.pathOf(snapshotId, "written") });
  const known = new Set(rows.map(({ filePath }) => filePath));
  const places = made.filter((path) => !known.has(path));
  return gone.length && places.length
    ? threads.run(fileChangeTasks.findMoved, gone, places, chat.commandsBegan)
    : [];
}
