import { readdir, readFile } from "node:fs/promises";
import { homedir, tmpdir } from "node:os";
import { basename, dirname, extname, join, parse, resolve } from "node:path";
import { OWN_DOCUMENT } from "../../disk/documents";
import { followLinks, isInside } from "../../disk/followLinks";
import { fromHome } from "../../disk/fromHome";
import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { inFormOfSystem } from "../../disk/writtenPath";
import { skimCommand } from "./skimCommand";

/** Matches scripts, the packages that they install, and what office programs put beside an open document. */
export const NO_DOCUMENT = /^([.~]|(node_modules|venv|__pycache__)$)/;

const SCRIPT = /\.(py|[cm]?[jt]s|sh|rb|ps1)$/i;
/** So much of a script is searched. A longer one is a bundled program, and searching it all would hold the host. */
const LONGEST_SCRIPT = 200_000;
const REDIRECTION = /^\d?[<>&|]+/;
/** Scripts name files and folders in quotes. */
const QUOTED = /["']([^"'\n]+)["']/g;
const IS_PATH = /[\\/~]|\.\./;
/** Shells, Python, Node and PowerShell each have names of their own for the user's home folder. */
const NAMES_HOME = /(?<!\w)~|home|userprofile|folderpath/i;
/** If a command names more folders, the others aren't watched. */
const MOST_FOLDERS = 200;
/** If these hold more documents, such as all downloads of years, those that are named themselves come first. */
const MOST_DOCUMENTS = 300;

/** What a command names, together with the scripts that it runs. */
export interface NamedFolders {
  /** Whether the name of this file or folder occurs. A file's ending doesn't count. */
  isNamed(path: string): boolean;
  /** Whether the file can be meant without its name, for example by "pages/", "*.png" or "--convert-to pdf". */
  mayBeMeant(path: string): boolean;
  /** Lists the documents that lie directly in the named folders, except those for which `isListed` is true. */
  listDocuments(isListed: (folder: string) => boolean): Promise<string[]>;
}

/** Returns the folders and the endings of files that stand in the text without a file's name, such as "pages/" and ".md". */
function readMeant(text: string): ReadonlySet<string> {
  const ends = text
    .toLowerCase()
    .split(/[\\/]?["'\s*;]+/)
    .map((path) => path.split(/[\\/]/).at(-1) ?? "");
  return new Set(ends.flatMap((end) => [end, /(?<![\w.])\.?(\w+)$/.exec(end)?.[1] ?? end]));
}

/**
 * Scripts often put a document's path together, for example from the home folder, "Desktop" and a person's name. So this
 * doesn't look for whole paths. It begins at the project's folder, the home folder and each path in the text, and goes on
 * into the folders whose names occur there too.
 */
export async function readNamedFolders(command: string, projectFolder: string): Promise<NamedFolders> {
  const starts = [projectFolder];
  const scripts: string[] = [];
  let folder = projectFolder;
  const at = (name: string) => resolve(folder, inFormOfSystem(fromHome(name.replaceAll("\\\\", "\\"))));
  function take(name: string): void {
    // Web pages have addresses like "//example.com/fonts". Windows would take that for a folder and search the network.
    if (name.startsWith("//")) return;
    const path = at(name);
    if (SCRIPT.test(path)) scripts.push(path);
    else if (IS_PATH.test(name)) starts.push(OWN_DOCUMENT.test(path) ? dirname(path) : path);
  }
  for (const { words } of skimCommand(command).parts) {
    for (const word of words) take(word.replace(REDIRECTION, ""));
    if (words[0] === "cd" && words[1]) folder = at(words[1]);
  }
  const read = (path: string) => readFile(path, "utf8").catch(() => "");
  const texts = await Promise.all(scripts.map(async (path) => (await read(path)).slice(0, LONGEST_SCRIPT)));
  for (const text of [command, ...texts]) for (const [, name] of text.matchAll(QUOTED)) take(name);
  // Many commands begin with `cd` and the project's whole path, which often leads through the home folder.
  const whole = [command.replaceAll("\\", ""), ...texts].join("\n").replaceAll(projectFolder, "").normalize();
  if (NAMES_HOME.test(whole)) starts.unshift(homedir());
  const isNamed = (path: string) => whole.includes(parse(path).name.normalize());
  let meant: ReadonlySet<string> | undefined;
  function mayBeMeant(path: string): boolean {
    meant ??= readMeant(whole);
    const [ending, inner] = [extname(path).slice(1), basename(dirname(path))];
    return meant.has(inner.toLowerCase()) || (ending !== "" && meant.has(ending.toLowerCase()));
  }

  async function listDocuments(isListed: (folder: string) => boolean): Promise<string[]> {
    // Temporary files are no documents of the user, and no folder of theirs is the root of a disk.
    const isLeftOut = (place: string) =>
      isListed(place) ||
      dirname(place) === place ||
      (isInside(place, tmpdir()) && !isInside(place, projectFolder));
    const places = new Set(starts.filter((place) => !isLeftOut(place)).slice(0, MOST_FOLDERS));
    const documents: string[] = [];
    for (const place of places) {
      const entries = await readdir(place, { withFileTypes: true }).catch(() => []);
      const real = entries.length > 0 ? await followLinks(place) : place;
      if (isLeftOut(real)) continue;
      for (const entry of entries) {
        const path = join(real, entry.name);
        if (NO_DOCUMENT.test(entry.name) || entry.name === EARLIER_VERSIONS) continue;
        if (entry.isFile()) documents.push(...(OWN_DOCUMENT.test(path) ? [path] : []));
        else if (places.size < MOST_FOLDERS && isNamed(path) && !isLeftOut(path)) places.add(path);
      }
    }
    if (documents.length <= MOST_DOCUMENTS) return documents;
    return [...new Set([...documents.filter(isNamed), ...documents])].slice(0, MOST_DOCUMENTS);
  }
  return { isNamed, mayBeMeant, listDocuments };
}
