import { realpath, stat } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import type { OpenResult } from "../../contract";
import { isFolder } from "../disk/readFile";
import { askExplorer, openWithSystem } from "./openWithSystem";
import { startProgram } from "./startProgram";

const settle = (action: Promise<unknown>, failure: string): Promise<OpenResult> =>
  action.then(
    () => ({ ok: true }),
    () => ({ ok: false, error: failure }),
  );

/**
 * What some system runs, installs or takes settings from when it's to open it. The whole name counts: one such as
 * ".bat" is nothing but an ending, and Windows passes over dots and spaces behind it.
 */
const PROGRAMS =
  /\.(action|apk|app|appimage|appinstaller|application|appref-ms|appx(bundle)?|bat|chm|cmd|com|command|cpl|deb|desktop|diagcab|dmg|exe|fileloc|flatpak(ref|repo)?|ftploc|gadget|hta|inetloc|inf|jar|jnlp|jse?|kdelnk|lnk|mobileconfig|mpkg|ms[cip]|msix(bundle)?|pif|pkg|prefpane|ps1|py[cwz]?|pyzw|rb|reg|rpm|run|saver|scf|scptd?|scr|settingcontent-ms|sh|snap|terminal|tool|url|vb[es]?|webloc|website|workflow|ws[cfh]?|xll)[. ]*$/i;

/** Also of a link, whatever its own name says. */
async function isProgram(path: string): Promise<boolean> {
  const file = await realpath(path);
  if (PROGRAMS.test(basename(file))) return true;
  // Some disks call every file executable, so that alone says little.
  const { mode } = await stat(file);
  return !extname(file) && !(await isFolder(file)) && (mode & 0o111) !== 0;
}

/**
 * Opens a file or a folder with the program that the system has for it. What would run is only shown in its folder:
 * a project or an agent can have put it there, and a click on its name is no consent to that.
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

export const openPath = (path: string): Promise<OpenResult> =>
  settle(openFile(path), `The system has no program that opens ${path}.`);

export const revealItem = (path: string): Promise<OpenResult> =>
  settle(reveal(path), "The system has no file manager that could show this.");
