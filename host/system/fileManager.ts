import { constants } from "node:fs";
import { chmod, copyFile, mkdir, realpath, stat } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { isMediaCopy, type OpenResult } from "../../contract";
import { isFolder } from "../disk/readFile";
import { askExplorer, openWithSystem } from "./openWithSystem";
import { startProgram } from "./startProgram";

const settle = (action: Promise<unknown>, failure: string): Promise<OpenResult> =>
  action.then(
    () => ({ ok: true }),
    () => ({ ok: false, error: failure }),
  );

/**
 * Names of files that a system would run, install or take settings from. Dots and spaces may follow the extension,
 * since Windows ignores them.
 */
const PROGRAMS =
  /\.(action|apk|app|appimage|appinstaller|application|appref-ms|appx(bundle)?|bat|chm|cmd|com|command|cpl|deb|desktop|diagcab|dmg|exe|fileloc|flatpak(ref|repo)?|ftploc|gadget|hta|inetloc|inf|jar|jnlp|jse?|kdelnk|lnk|mobileconfig|mpkg|ms[cip]|msix(bundle)?|pif|pkg|prefpane|ps1|py[cwz]?|pyzw|rb|reg|rpm|run|saver|scf|scptd?|scr|settingcontent-ms|sh|snap|terminal|tool|url|vb[es]?|webloc|website|workflow|ws[cfh]?|xll)[. ]*$/i;

/** Whether opening the file would run something. */
async function isProgram(path: string): Promise<boolean> {
  const file = await realpath(path);
  if (PROGRAMS.test(basename(file))) return true;
  // Some disks mark every file as executable, so the mark only counts for a file without an extension.
  const { mode } = await stat(file);
  return !extname(file) && !(await isFolder(file)) && (mode & 0o111) !== 0;
}

/**
 * Opens a file or folder with the system's program for it. A program isn't run but shown in its folder, since an agent
 * may have made it.
 */
export async function openFile(path: string): Promise<void> {
  if (await isProgram(path)) return reveal(path);
  return openWithSystem(path);
}

async function reveal(path: string): Promise<void> {
  if (process.platform === "darwin") return startProgram("open", ["-R", path]);
  if (process.platform === "win32") return askExplorer(path, "/select,");
  return openWithSystem((await isFolder(path)) ? path : dirname(path));
}

/**
 * A chat's copy of an attached file is deleted with the chat. So the user gets a read-only copy of it, with which an
 * office program asks them to save their changes elsewhere. The chat's own copy isn't made read-only, since an agent's
 * copies of it would be read-only too.
 */
async function copyReadOnly(path: string): Promise<string> {
  const copy = join(dirname(path), "read-only", basename(path));
  await mkdir(dirname(copy), { recursive: true });
  // Throws if it has been opened before.
  await copyFile(path, copy, constants.COPYFILE_EXCL).catch(() => {});
  await chmod(copy, 0o444);
  return copy;
}

export async function openPath(path: string): Promise<OpenResult> {
  const shown = isMediaCopy(path) ? await copyReadOnly(path).catch(() => path) : path;
  return settle(openFile(shown), `The system has no program that opens ${path}.`);
}

export const revealItem = (path: string): Promise<OpenResult> =>
  settle(reveal(path), "The system has no file manager that could show this.");
