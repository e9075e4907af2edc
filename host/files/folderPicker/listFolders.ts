import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join, resolve, sep } from "node:path";
import type { FolderListing } from "../../../contract";

const MOST_FOLDERS = 2000;

/** The folders in a folder, without hidden ones; or what is wrong with the path, for the user to read. */
export async function listFolders(given = "~"): Promise<FolderListing | { error: string }> {
  const path = resolve(given.trim().replace(/^~(?=$|[/\\])/, homedir()) || sep);
  try {
    return await list(path);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return { error: REASONS[code ?? ""]?.(path) ?? message };
  }
}

const REASONS: Record<string, ((path: string) => string) | undefined> = {
  ENOENT: (path) => `There is no folder ${path}.`,
  ENOTDIR: (path) => `${path} is a file, not a folder.`,
  EACCES: (path) => `You may not look into ${path}.`,
};

async function list(path: string): Promise<FolderListing> {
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
