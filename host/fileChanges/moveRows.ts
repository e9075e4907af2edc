import { isInside } from "../disk/followLinks";
import { noteMove } from "./chatWrite";
import { findMadeFolder } from "./madeFolders";
import { exchangeOf, joinRenames, movedPath, type Rename, renameOfFolder } from "./renames";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/** Who has renamed something: the chat, the user when they reverted changes of the chat or undid that, or anybody else. */
export type RenamedBy = "chat" | "review" | "others";

/** Returns what the review knows of a file's renames, now that there is one more. */
function addToRow(row: Snapshot, rename: Rename, by: RenamedBy): Rename | undefined {
  const { reverted, renamed, filePath, baselineExisted } = row;
  if (by === "others") return undefined;
  // The undo needs to know how the chat had renamed the file.
  if (reverted) return renamed;
  // The chat may have made the file, or changed it only after it had renamed the folder. The review then knows no old name.
  const hasOldName = by === "chat" ? baselineExisted : renamed !== undefined;
  return hasOldName ? joinRenames(renamed, rename, filePath) : undefined;
}

/** Puts the new paths into a review, without saving it. */
export async function moveRows(chat: ReviewedChat, rename: Rename, by: RenamedBy): Promise<void> {
  const { snapshots } = chat;
  const renameOf = (path: string) => (by === "review" ? exchangeOf(path, rename) : rename);
  const moved = (path: string) => movedPath(path, renameOf(path));
  // A review can't hold two files with the same path. The chat may have deleted a file that had the new name.
  const taken = new Set(by === "review" ? [] : unrevertedRows(chat).map(({ filePath }) => filePath));
  const rows = snapshots.rows.filter(
    ({ filePath, reverted }) => moved(filePath) !== filePath && (reverted || !taken.has(moved(filePath))),
  );
  if (!rows.length) return;
  /** Folders that the chat had renamed. Now it has renamed something in them, and the review must still show both. */
  const folders = new Map(
    rows.flatMap(({ renamed, reverted }): [string, Rename][] => {
      const isOfFolder = renamed && renamed.to !== rename.from && isInside(rename.from, renamed.to);
      return by === "chat" && isOfFolder && !reverted ? [[renamed.to, renamed]] : [];
    }),
  );
  for (const row of rows) {
    if (by === "chat") row.changedAt = Date.now();
    row.renamed = addToRow(row, renameOf(row.filePath), by);
    row.madeFolder &&= movedPath(row.madeFolder, renameOfFolder(renameOf(row.filePath)));
    row.formerPaths = [...(row.formerPaths ?? []), row.filePath];
    row.filePath = moved(row.filePath);
    if (by === "chat") row.madeFolder ??= await findMadeFolder(rows, row.filePath, chat.commandsBegan);
  }
  snapshots.moveNews(moved);
  for (const folder of folders.values()) await noteMove(chat, folder);
}
