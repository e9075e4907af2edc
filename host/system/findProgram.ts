import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/** The first of these programs that is installed. Each is a name on the PATH, or a whole path. */
export function findProgram(programs: string[], env: NodeJS.ProcessEnv = process.env): string | null {
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  const places = (program: string) =>
    /[/\\]/.test(program) ? program : folders.map((folder) => join(folder, program));
  return programs.flatMap(places).find(isExecutable) ?? null;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
