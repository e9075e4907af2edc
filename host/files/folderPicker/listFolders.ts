import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join, resolve, sep } from "node:path";
import type { FolderListing } from "../../../contract";

const MOST_FOLDERS = 2000;

/** The folders in a folder, hidden ones aside unless the path itself leads into one. */
export async function listFolders(given = "~"): Promise<FolderListing> {
  const path = resolve(given.trim().replace(/^~(?=$|[/\\])/, homedir()) || sep);
  const entries = await readdir(path, { withFileTypes: true });
  const folders: FolderListing["folders"] = [];
  for (const entry of entries) {
    if (entry.name.startsWith(".")) continue;
    const inside = join(path, entry.name);
    const isFolder =
      entry.isDirectory() ||
      (entry.isSymbolicLink() && (await stat(inside).catch(() => null))?.isDirectory() === true);
    if (isFolder) folders.push({ name: entry.name, path: inside });
  }
  folders.sort((a, b) => a.name.localeCompare(b.name));
  return {
    path,
    parent: dirname(path) === path ? null : dirname(path),
    folders: folders.slice(0, MOST_FOLDERS),
    truncated: folders.length > MOST_FOLDERS,
  };
}
