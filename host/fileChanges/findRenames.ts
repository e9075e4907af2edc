import { existsSync } from "node:fs";
import type { CommandWrite } from "./chatWrite";
import type { GoneFile } from "./findMoved";
import { readContent, reviewTextOf } from "./readContent";
import type { Rename } from "./renames";
import { listMade, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { fileChangeTasks } from "./threadTasks";

/**
 * Returns which files the chat's command has renamed, for example with a script. `writes` are the files that it has
 * changed, made or deleted. A renamed file can have replaced one that the chat had made.
 */
export async function findRenames(chat: ReviewedChat, writes: readonly CommandWrite[]): Promise<Rename[]> {
  const rows = unrevertedRows(chat);
  const known = new Set(rows.map(({ filePath }) => filePath));
  const own = new Set(listMade(rows));
  const made = writes.flatMap(({ before, filePath }) =>
    own.has(filePath) || (!before && !known.has(filePath)) ? filePath : [],
  );
  if (!made.length) return [];
  const gone: GoneFile[] = [];
  for (const { filePath: path, before } of writes)
    if (before && !known.has(path) && !existsSync(path)) {
      const { hash, text, isExact } = reviewTextOf(before);
      gone.push({ path, hash, text: isExact ? text : "" });
    }
  for (const { filePath: path, written, snapshotId } of rows)
    if (written && !existsSync(path)) {
      const copy = await readContent(chat.snapshots.pathOf(snapshotId, "written"));
      gone.push({ path, hash: written, text: copy?.text ?? "" });
    }
  if (!gone.length) return [];
  const renames = await chat.threads.run(fileChangeTasks.findMoved, gone, made, chat.commandsBegan);
  // If both are the chat's, it has written the same file anew.
  return renames.filter(({ from, to }) => !own.has(from) || !own.has(to));
}
