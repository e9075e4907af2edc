import { existsSync } from "node:fs";
import type { Threads } from "../threads/threads";
import type { CommandWrite } from "./chatWrite";
import type { Rename } from "./createRenames";
import type { GoneFile } from "./findMoved";
import { readContent, reviewTextOf } from "./readContent";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { fileChangeTasks } from "./threadTasks";

/**
 * Returns which files the chat's command has renamed, for example with a script. `writes` are the files that it has
 * changed, made or deleted.
 */
export async function findRenames(
  chat: ReviewedChat,
  threads: Threads,
  writes: readonly CommandWrite[],
): Promise<Rename[]> {
  const rows = unrevertedRows(chat);
  const known = new Set(rows.map(({ filePath }) => filePath));
  const others = writes.filter(({ filePath }) => !known.has(filePath));
  const made = others.flatMap(({ before, filePath }) => (before ? [] : filePath));
  if (!made.length) return [];
  const gone: GoneFile[] = [];
  for (const { filePath: path, before } of others)
    if (before && !existsSync(path)) {
      const { hash, text, isExact } = reviewTextOf(before);
      gone.push({ path, hash, text: isExact ? text : "" });
    }
  for (const { filePath: path, written, snapshotId } of rows)
    if (written && !existsSync(path)) {
      const copy = await readContent(chat.snapshots.pathOf(snapshotId, "written"));
      gone.push({ path, hash: written, text: copy?.text ?? "" });
    }
  return gone.length ? threads.run(fileChangeTasks.findMoved, gone, made, chat.commandsBegan) : [];
}
