import { execFile } from "node:child_process";
import { promisify } from "node:util";

const run = promisify(execFile);

const MOST_OUTPUT = 64 * 1024 * 1024;
const LONGEST_MS = 30_000;

/**
 * Runs Git in a folder and answers its output. It asks no questions, takes no locks that a reader doesn't
 * need, and starts no program that the repository's own settings name for watching files.
 */
export async function runGit(folder: string, args: string[]): Promise<string> {
  const { stdout } = await run("git", ["-c", "core.fsmonitor=false", ...args], {
    cwd: folder,
    env: { ...process.env, GIT_OPTIONAL_LOCKS: "0", GIT_TERMINAL_PROMPT: "0", LC_ALL: "C" },
    maxBuffer: MOST_OUTPUT,
    timeout: LONGEST_MS,
  });
  return stdout;
}
