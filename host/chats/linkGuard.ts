import { lstatSync, readdirSync, readlinkSync, unlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { hostText } from "../../contract";
import { INDEX_FILE } from "./records/recordIndex";

/** A folder is searched for links again after this time, since a `git pull` can bring new ones. */
const LOOK_AGAIN_MS = 5000;

/**
 * Removes symbolic links from the folders of chats. Vantre reads and writes there without asking, and a link could lead
 * to any file.
 */
export interface LinkGuard {
  /**
   * checks the folder that contains the project's chats, its parent folder and the list of chats; removes those that
   * are links
   */
  clearProject(chats: string): void;
  /** removes a chat's folder if it's a link, and any links inside it */
  clearChat(folder: string): void;
}

export function createLinkGuard(tellUser: (what: string) => void): LinkGuard {
  const lookedAt = new Map<string, number>();
  const nowAndThen = (clear: (folder: string) => void) => (folder: string) => {
    if (performance.now() - (lookedAt.get(folder) ?? -LOOK_AGAIN_MS) < LOOK_AGAIN_MS) return;
    clear(folder);
    lookedAt.set(folder, performance.now());
  };

  /** Removes `path` if it's a link. Returns whether it's a real folder. */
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
