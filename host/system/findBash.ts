/*
 * Chooses the bash for commands, and words the message for when there is none. On Windows, folders
 * derived from the PATH come before the usual places, and the first existing bash.exe wins.
 * Elsewhere, the bare name is returned unchecked.
 */
import { existsSync } from "node:fs";
import { win32 } from "node:path";

export const NO_BASH =
  process.platform === "win32"
    ? "Commands need bash, which comes with Git for Windows. Install that, and start Vantre again."
    : "Commands need bash, which couldn't be started. Install the package bash.";

/** Finds Git's bash on Windows, since the system's own bash would run commands in a virtual Linux machine. */
export function findBash(
  { platform, env }: Pick<NodeJS.Process, "platform" | "env"> = process,
  exists: (path: string) => boolean = existsSync,
): string | undefined {
  if (platform !== "win32") return "bash";
  // For "D:\Git\cmd", this gives "D:\Git" and "D:\", so git.exe may lie one or two levels below
  // Git's folder.
  const ofPath = (env.PATH ?? env.Path ?? "")
    .split(";")
    .filter((folder) => win32.isAbsolute(folder) && exists(win32.join(folder, "git.exe")))
    .flatMap((folder) => [win32.join(folder, ".."), win32.join(folder, "..", "..")]);
  const usual = [
    env.ProgramFiles,
    env["ProgramFiles(x86)"],
    env.LOCALAPPDATA && `${env.LOCALAPPDATA}\\Programs`,
  ].flatMap((folder) => (folder ? [win32.join(folder, "Git")] : []));
  return [...ofPath, ...usual]
    .map((folder) => win32.join(folder, "bin", "bash.exe"))
    .find((path) => exists(path));
}
