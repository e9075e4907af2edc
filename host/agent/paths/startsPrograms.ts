import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import { followLinks, isInside } from "../../disk/followLinks";
import { findRepository } from "../../files/project/ignoreRules";
import { runGit } from "../../system/git/runGit";

/**
 * In every project, these files can start programs, as Git's hooks do, or can give an agent more permissions. Case is
 * ignored, since some disks ignore it.
 */
const BY_NAME =
  /(^|[/\\])(\.git|\.husky|\.mcp\.json|\.vantre[/\\]chats(\.guest)?|tests[/\\]dag-runs)([/\\]|$)/i;

/** Folders in the user's home whose files Windows or macOS runs when the user logs in or opens a shell. */
const START_UP = [
  "AppData/Roaming/Microsoft/Windows/Start Menu/Programs/Startup",
  "Documents/PowerShell",
  "Documents/WindowsPowerShell",
  "Library/LaunchAgents",
];

/**
 * Whether writing this file can start a program later, as with Git's hooks.
 *
 * `filesThatRun` are further files that Vantre runs unasked, such as the scripts of MCP servers.
 */
export async function startsPrograms(
  path: string,
  projectDir: string,
  dataDir?: string,
  filesThatRun: string[] = [],
): Promise<boolean> {
  const [place, project, home] = await Promise.all([path, projectDir, homedir()].map(followLinks));
  const below = (file: string, folder: string) => (isInside(file, folder) ? relative(folder, file) : file);
  if (BY_NAME.test(below(path, projectDir)) || BY_NAME.test(below(place, project))) return true;

  // On Windows, "name::$DATA" is another name for the file "name". The checks here would miss such names.
  if (process.platform === "win32" && place.includes(":", 2)) return true;

  const running = [join(projectDir, ".mcp.json"), ...filesThatRun];
  const reached = await Promise.all(running.map((file) => followLinks(file).catch(() => file)));
  if (reached.some((file) => file.toLowerCase() === place.toLowerCase())) return true;

  // Every hidden file or folder in the user's home counts, such as .bashrc and .config.
  const [first] = relative(home, place).split(sep);
  const settings = first.startsWith(".") && first !== ".." ? [join(home, first)] : [];
  settings.push(...START_UP.map((folder) => join(home, folder)));
  if (dataDir) settings.push(await followLinks(dataDir));
  // If the project itself lies in one of these folders, its files don't count.
  const isOwn = (folder: string) => isInside(project, folder) && isInside(place, project);
  if (settings.some((folder) => isInside(place, folder) && !isOwn(folder))) return true;

  if (isInBareRepository(place)) return true;
  const repositories = new Set([findRepository(project), findRepository(dirname(place))]);
  const named = await Promise.all([...repositories].map((folder) => (folder ? placesOfGit(folder) : [])));
  return named.flat().some((other) => isInside(place, other));
}

/**
 * Whether a file lies in a bare repository (a Git repository without a working copy), or could turn its folder into
 * one. Git runs programs that a repository's settings name.
 */
function isInBareRepository(place: string): boolean {
  if (basename(place).toUpperCase() === "HEAD") return true;
  for (let folder = dirname(place); folder !== dirname(folder); folder = dirname(folder)) {
    const has = (name: string) => existsSync(join(folder, name));
    if (has("HEAD") && (has("objects") || has("commondir") || dirname(place) === folder)) return true;
  }
  return false;
}

/** Returns the places from which Git reads a repository's hooks and settings. They may lie anywhere. */
async function placesOfGit(repository: string): Promise<string[]> {
  const ask = (...args: string[]) => runGit("unasked", repository, args).catch(() => "");
  const [hooksPath, settings] = await Promise.all([
    ask("rev-parse", "--git-path", "hooks"),
    ask("config", "--list", "--show-origin", "-z"),
  ]);
  const places: string[] = [];
  if (hooksPath) {
    const hooks = resolve(repository, hooksPath.replace(/\n$/, ""));
    places.push(hooks, ...(await readdir(hooks).catch(() => [])).map((name) => join(hooks, name)));
  }
  for (const [, origin, name, value] of settings.matchAll(/file:([^\0]*)\0([^\0\n]*)\n?([^\0]*)\0/g)) {
    const file = resolve(repository, origin);
    places.push(file);
    if (/^include(if\..*)?\.path$/.test(name))
      places.push(resolve(dirname(file), value.replace(/^~(?=\/)/, homedir)));
  }
  return Promise.all([...new Set(places)].map(followLinks));
}
