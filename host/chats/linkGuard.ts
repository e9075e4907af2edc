import { lstatSync, readdirSync, readlinkSync, unlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { hostText } from "../../contract";
import { INDEX_FILE } from "./records/recordIndex";

/**
 * Links are looked for again after this time: a `git pull` can bring one, but looking at every use would cost too
 * much.
 */
const LOOK_AGAIN_MS = 5000;

/**
 * Removes symbolic links among the chats, but not their targets, and tells the user. Chats are read and written without
 * asking, so a link that came with the project could lead to any file.
 */
export interface LinkGuard {
  /** removes a link in place of the folder of all chats, its parent folder or the list of chats */
  clearProject(chats: string): void;
  /** removes links in place of a chat's folder and within it */
  clearChat(folder: string): void;
}

export function createLinkGuard(tellUser: (what: string) => void): LinkGuard {
  const lookedAt = new Map<string, number>();
  const nowAndThen = (clear: (folder: string) => void) => (folder: string) => {
    if (performance.now() - (lookedAt.get(folder) ?? -LOOK_AGAIN_MS) < LOOK_AGAIN_MS) return;
    clear(folder);
    lookedAt.set(folder, performance.now());
  };

  /** Answers whether a folder is there. */
  function removeIfLink(path: string): boolean {
    const found = lstatSync(path, { throwIfNoEntry: false });
    if (!found?.isSymbolicLink()) return found?.isDirectory() ?? false;
    const target = readlinkSync(path);
    unlinkSync(path);
    tellUser(hostText("linkRemoved", { path, target }));
    return false;
  }

  function clearFolder(folder: string): void {
    if (!removeIfLink(folder)) return;
    for (const entry of readdirSync(folder, { withFileTypes: true }))
      if (!entry.isFile()) clearFolder(join(folder, entry.name));
  }

  return {
    clearProject: nowAndThen((chats) => {
      if (removeIfLink(dirname(chats)) && removeIfLink(chats)) removeIfLink(join(chats, INDEX_FILE));
    }),
    clearChat: nowAndThen(clearFolder),
  };
}
