import { type ChildProcessByStdio, type SpawnOptions, spawn } from "node:child_process";
import type { Readable } from "node:stream";

/** An ignore file can be a link to something endless, which ripgrep would read into the memory. */
const WITH_LEAST_MEMORY = 'ulimit -v 2000000 2>/dev/null; exec "$0" "$@"';

/** Starts ripgrep with the user's own settings left aside. */
export async function startRipgrep(
  args: string[],
  options: SpawnOptions,
): Promise<ChildProcessByStdio<null, Readable, Readable>> {
  const { rgPath } = await import("@vscode/ripgrep");
  const whole = [rgPath, "--no-config", "--null", ...args];
  const [command, ...rest] =
    process.platform === "win32" ? whole : ["/bin/sh", "-c", WITH_LEAST_MEMORY, ...whole];
  return spawn(command, rest, { ...options, stdio: ["ignore", "pipe", "pipe"] });
}
