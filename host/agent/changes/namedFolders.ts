import { readdir, readFile } from "node:fs/promises";
import { homedir, tmpdir } from "node:os";
import { basename, dirname, extname, join, parse, resolve } from "node:path";
import { OWN_DOCUMENT } from "../../disk/documents";
import { followLinks, isInside } from "../../disk/followLinks";
import { fromHome } from "../../disk/fromHome";
import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { inFormOfSystem } from "../../disk/writtenPath";
import { skimCommand } from "../commands/skimCommand";

/** Matches scripts, the packages that they install, and what office programs put beside an open document. */
export const NO_DOCUMENT = /^([.~]|(node_modules|venv|__pycache__)$)/;

const SCRIPT = /\.(py|[cm]?[jt]s|sh|rb|ps1)$/i;
/** Matches sources of programs, whether they can be run or not. */
const SOURCE =
  /\.([cm]?[jt]sx?|vue|svelte|s?css|less|py|rb|php|go|rs|java|kt|cs|swift|[ch]|cc|[ch]pp|sh|ps1)$/i;
/** Matches how a source names another that it only uses, such as `from "./index.js`. */
const IMPORT = /\b(from|import|require)[\s(]*["']\.[^"'\n]*/g;
/** Matches a task such as `npm test`, which names no folder. */
const TASK = /\b(npm|pnpm|yarn|bun|make)( run)? [\w:-]+/g;
/** So much of a script is searched. A longer one is a bundled program, and searching it all would hold the host. */
const LONGEST_SCRIPT = 200_000;
/** The words for moving files, in shells and in the languages of most scripts. */
const MOVES = /\bmv\b|\b(move|rename|replace)/i;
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
/** So many other files in these are listed if the command may move them. */
const MOST_OTHERS = 3000;

/** What a command names, together with the scripts that it runs. */
export interface NamedFolders {
  /** Whether the name of this file or folder occurs. A file's ending doesn't count, except for a source. */
  isNamed(path: string): boolean;
  /**
   * Whether the file can be meant without its name, for example by "pages/", "*.png" or "--convert-to pdf". For a source,
   * only the command's own words count. Other sources are full of such words, and the command may just correct them.
   */
  mayBeMeant(path: string): boolean;
  /** whether the command may move files */
  mayMove: boolean;
  /**
   * Lists the documents that lie directly in the named folders, except those for which `isListed` is true. If the command may
   * move files, this also lists photos and the like that lie in the project.
   */
  listDocuments(isListed: (folder: string) => boolean): Promise<string[]>;
}

/**
 * Returns the names with which the paths in the text end, such as "pages" and "index.js", and the endings of files that
 * stand there without a name, such as "md" for "*.md".
 */
function readEnds(text: string): ReadonlySet<string> {
  const ends = text
    .toLowerCase()
    .split(/[\\/]?(?:["'\s*;)]|\$\w+)+/)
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
  const whole = [command.replace(/\\(?=\W)/g, ""), ...texts]
    .join("\n")
    .replaceAll(projectFolder, "")
    .replace(IMPORT, "")
    .normalize();
  if (NAMES_HOME.test(whole)) starts.unshift(homedir());
  let ends: ReadonlySet<string> | undefined;
  function occurs(name: string): boolean {
    ends ??= readEnds(whole);
    return ends.has(name.toLowerCase());
  }
  const endsInCommand = readEnds(command.replaceAll(projectFolder, "").replace(TASK, "").normalize());
  const isNamed = (path: string) =>
    SOURCE.test(path) ? occurs(basename(path).normalize()) : whole.includes(parse(path).name.normalize());
  function mayBeMeant(path: string): boolean {
    const words = [basename(dirname(path)), extname(path).slice(1)].filter(Boolean);
    return words.some(SOURCE.test(path) ? (word) => endsInCommand.has(word.toLowerCase()) : occurs);
  }

  const mayMove = MOVES.test(whole);

  async function listDocuments(isListed: (folder: string) => boolean): Promise<string[]> {
    // Temporary files are no documents of the user, and no folder of theirs is the root of a disk.
    const isLeftOut = (place: string) =>
      isListed(place) ||
      dirname(place) === place ||
      (isInside(place, tmpdir()) && !isInside(place, projectFolder));
    const places = new Set(starts.filter((place) => !isLeftOut(place)).slice(0, MOST_FOLDERS));
    const documents: string[] = [];
    const others: string[] = [];
    for (const place of places) {
      const entries = await readdir(place, { withFileTypes: true }).catch(() => []);
      const real = entries.length > 0 ? await followLinks(place) : place;
      if (isLeftOut(real)) continue;
      for (const entry of entries) {
        const path = join(real, entry.name);
        if (NO_DOCUMENT.test(entry.name) || entry.name === EARLIER_VERSIONS) continue;
        if (entry.isFile()) {
          if (OWN_DOCUMENT.test(path)) documents.push(path);
          else if (mayMove && isInside(path, projectFolder) && !SOURCE.test(path)) others.push(path);
        } else if (places.size < MOST_FOLDERS && isNamed(path) && !isLeftOut(path)) places.add(path);
      }
    }
    const namedFirst = [...new Set([...documents.filter(isNamed), ...documents])];
    return [...namedFirst.slice(0, MOST_DOCUMENTS), ...others.slice(0, MOST_OTHERS)];
  }
  return { isNamed, mayBeMeant, mayMove, listDocuments };
}
