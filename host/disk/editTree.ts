import { lstat, mkdir, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { NAME_PROBLEMS } from "../../contract";
import { rename } from "../storage/rename";
import { recordWrite } from "./ownWrites";
import { isFolder } from "./readFile";

/** Creates and renames entries of the file tree that Vantre's windows show. Nothing that exists is ever overwritten. */

const isThere = (error: unknown) => (error as NodeJS.ErrnoException).code === "EEXIST";

async function unlessThere(path: string, make: () => Promise<unknown>): Promise<boolean> {
  try {
    await recordWrite([path], make);
    return true;
  } catch (error) {
    if (isThere(error)) return false;
    throw error;
  }
}

export const createFile = (path: string, content = ""): Promise<boolean> =>
  unlessThere(path, () => writeFile(path, content, { flag: "wx" }));

export const createFolder = (path: string): Promise<boolean> => unlessThere(path, () => mkdir(path));

export async function renameEntry(from: string, to: string): Promise<boolean> {
  if (from === to) return true;
  const [entry, inTheWay] = await Promise.all([lstat(from), lstat(to).catch(() => null)]);
  // If only the case of a name changes and the disk ignores case, the entry itself is found at the new name.
  const isItself =
    from.toLowerCase() === to.toLowerCase() && inTheWay?.ino === entry.ino && inTheWay.dev === entry.dev;
  if ((inTheWay && !isItself) || !(await isFolder(dirname(to)))) return false;
  await recordWrite([from, to], () => rename(from, to));
  return true;
}

const WINDOWS_CHARACTERS = /[<>:"/\\|?*]/;
const WINDOWS_DEVICES = /^(?:CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/i;

/** Returns one of `NAME_PROBLEMS`, or null if the name is fine. */
export async function checkName(name: string, isDirectory: boolean, parent: string): Promise<string | null> {
  if (!name.trim()) return NAME_PROBLEMS.nameEmpty;
  const isWindows = process.platform === "win32";
  if ((isWindows ? WINDOWS_CHARACTERS : /\//).test(name) || name.includes("\0"))
    return NAME_PROBLEMS.nameInvalid;
  if (name === "." || name === ".." || (isWindows && WINDOWS_DEVICES.test(name)))
    return NAME_PROBLEMS.nameReserved;
  if (Buffer.byteLength(name) > 255) return NAME_PROBLEMS.nameTooLong;
  const there = await lstat(join(parent, basename(name))).catch(() => null);
  return there ? NAME_PROBLEMS[isDirectory ? "folderExists" : "fileExists"] : null;
}
