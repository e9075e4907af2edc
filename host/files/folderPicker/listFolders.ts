/*
 * Turns a path as the user typed it into a listing of its visible subfolders, and of matching
 * files if a `choice` is given. `listFolders` makes the path absolute, waits a limited time for it
 * to respond and lets `list` read the folder. Errors thrown on the way, also by `list`, become a
 * `FolderFailure`, whose `reason` comes from `REASONS`.
 */
import { readdir, stat } from "node:fs/promises";
import { dirname, join, resolve, sep } from "node:path";
import { type FileChoice, type FolderFailure, type FolderListing, hostText } from "../../../contract";
import { endsInTime } from "../../async/endsInTime";
import { fromHome } from "../../disk/fromHome";
import { inFormOfSystem } from "../../disk/writtenPath";

const MOST_FOLDERS = 2000;
const LONGEST_WAIT_MS = 10_000;

/** Lists the visible folders in a folder. With a `choice`, the files that the user can choose are listed too. */
export async function listFolders(given = "~", choice?: FileChoice): Promise<FolderListing | FolderFailure> {
  const path = resolve(fromHome(inFormOfSystem(given.trim())) || sep);
  try {
    // This error has no `code`, so the failure carries only its message and no `reason`.
    if (!(await endsInTime(stat(path), LONGEST_WAIT_MS)))
      throw new Error(hostText("projectSilent", { folder: path }));
    // A path to a file opens the file's folder and reports the file as `named`. Without a
    // `choice`, `readdir` fails on a file with ENOTDIR, which becomes "isFile".
    if (choice && (await stat(path)).isFile()) return { ...(await list(dirname(path), choice)), named: path };
    return await list(path, choice);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return { path, reason: REASONS[code ?? ""], error: message };
  }
}

const REASONS: Record<string, FolderFailure["reason"]> = {
  ENOENT: "missing",
  ENOTDIR: "isFile",
  EACCES: "denied",
  EPERM: "denied",
};

async function list(path: string, choice?: FileChoice): Promise<FolderListing> {
  const entries = await readdir(path, { withFileTypes: true });
  const folders: FolderListing["folders"] = [];
  const files: typeof folders = [];
  for (const entry of entries) {
    if (entry.name.startsWith(".")) continue;
    const inside = join(path, entry.name);
    // An entry for a symbolic link doesn't say what it points to, so `stat` follows it. A broken
    // link gives null and doesn't count as a folder.
    const isFolder =
      entry.isDirectory() ||
      (entry.isSymbolicLink() && (await stat(inside).catch(() => null))?.isDirectory() === true);
    if (isFolder) folders.push({ name: entry.name, path: inside });
    else if (choice && entry.name.toLowerCase().endsWith(choice.extension ?? ""))
      files.push({ name: entry.name, path: inside });
  }
  // Sorting comes before the cut, so that a long list keeps its first 2000 names in order.
  for (const found of [folders, files]) found.sort((a, b) => a.name.localeCompare(b.name));
  return {
    path,
    parent: dirname(path) === path ? null : dirname(path),
    folders: folders.slice(0, MOST_FOLDERS),
    ...(choice && { files: files.slice(0, MOST_FOLDERS) }),
    truncated: Math.max(folders.length, files.length) > MOST_FOLDERS,
  };
}
