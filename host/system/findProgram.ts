import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";

const isWindows = process.platform === "win32";
/** The extensions of programs on Windows, in the order in which Windows tries them. */
const ENDINGS = [".com", ".exe", ".bat", ".cmd"];

/** Returns the folders of the PATH. On Windows, the variable can also be called "Path". */
export function pathFolders(env: NodeJS.ProcessEnv = process.env): string[] {
  const name = isWindows
    ? Object.keys(env)
        .sort()
        .find((key) => /^path$/i.test(key))
    : "PATH";
  const folders = (name && env[name])?.split(delimiter) ?? [];
  return isWindows ? folders.map((folder) => folder.replaceAll('"', "")).filter(Boolean) : folders;
}

function withEnding(program: string): string[] {
  if (!isWindows || ENDINGS.some((ending) => program.toLowerCase().endsWith(ending))) return [program];
  return ENDINGS.map((ending) => program + ending);
}

/**
 * Returns the path of the first of these programs that is installed. Relative folders in the PATH are skipped. They
 * could lead into the open project, where a stranger may have put a program of this name.
 */
export function findProgram(programs: string[], env?: NodeJS.ProcessEnv): string | null {
  const folders = pathFolders(env).filter(isAbsolute);
  const places = (program: string) =>
    /[/\\]/.test(program) ? program : folders.map((folder) => join(folder, program));
  return programs.flatMap(places).flatMap(withEnding).find(isExecutable) ?? null;
}

/** Where a Mac has Apple's developer tools, if the user has installed them. */
const DEVELOPER_TOOLS = [
  "/Library/Developer/CommandLineTools",
  "/Applications/Xcode.app/Contents/Developer",
  "/var/db/xcode_select_link",
];

/**
 * Every Mac has these files. But without the developer tools, they are no programs: each start only opens a dialog that
 * offers to install the tools.
 */
const isOnlyOffered = (path: string) =>
  process.platform === "darwin" &&
  /^\/usr\/bin\/(git|python3)$/.test(path) &&
  !DEVELOPER_TOOLS.some(existsSync);

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return !isOnlyOffered(path);
  } catch {
    return false;
  }
}
