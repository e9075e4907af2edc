import { isAbsolute } from "node:path";
import { GitFailure } from "./GitFailure";
import { type GitReason, LONG_LIMIT_MS, runGit } from "./runGit";

/** Throws unless every path is relative and stays inside the repository. */
export function checkPaths(paths: string[]): void {
  if (!Array.isArray(paths) || paths.length === 0) throw new GitFailure("BAD_ARGS");
  for (const path of paths) {
    const steps = typeof path === "string" ? path.split(process.platform === "win32" ? /[\\/]/ : "/") : [];
    if (!steps[0] || isAbsolute(path) || path.includes("\0") || steps.includes("..") || steps.includes("."))
      throw new GitFailure("INVALID_PATH", String(path));
  }
}

/**
 * Makes git take a path literally. Otherwise git would read it as a pattern, and "x[y].ts" would also match "xy.ts".
 * The option --literal-pathspecs isn't used: the user's git hooks would inherit it, and the patterns in them would
 * fail.
 */
export const literal = (path: string): string => `:(literal)${path}`;

/**
 * Runs a git command on exactly these files. If there are none, nothing is run: `git reset`, for example, would
 * otherwise change all files.
 */
export async function gitOnPaths(
  root: string,
  args: string[],
  paths: string[],
  reason: GitReason = "asked",
  env: Record<string, string> = {},
): Promise<void> {
  if (paths.length === 0) return;
  await runGit(reason, root, [...args, "--pathspec-from-file=-", "--pathspec-file-nul"], {
    limitMs: LONG_LIMIT_MS,
    input: paths.map(literal).join("\0"),
    env,
  });
}
