import { accessSync, constants } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";

const isWindows = process.platform === "win32";
/** What Windows can start, in its own order. */
const ENDINGS = [".com", ".exe", ".bat", ".cmd"];

/** The folders of the PATH, whose name Windows writes in any letters. */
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
 * The first of these programs that is installed. Each is a name on the PATH, or a whole path. A relative folder of
 * the PATH counts for nothing: it would often be a project's, which a stranger may have written.
 */
export function findProgram(programs: string[], env?: NodeJS.ProcessEnv): string | null {
  const folders = pathFolders(env).filter(isAbsolute);
  const places = (program: string) =>
    /[/\\]/.test(program) ? program : folders.map((folder) => join(folder, program));
  return programs.flatMap(places).flatMap(withEnding).find(isExecutable) ?? null;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
