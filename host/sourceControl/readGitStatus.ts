import { execFile } from "node:child_process";
import { promisify } from "node:util";
import type { ProjectGitStatus } from "../../contract";

const run = promisify(execFile);

/** What an agent has to know of a project's repository before it works there. */
export async function readGitStatus(project: string): Promise<ProjectGitStatus> {
  const git = (...args: string[]) => output("git", ["-C", project, ...args]);
  const [gitCli, ghCli, glabCli, gitFolder, origin, changes] = await Promise.all([
    version("git"),
    version("gh"),
    version("glab"),
    git("rev-parse", "--git-dir"),
    git("remote", "get-url", "origin"),
    git("status", "--porcelain", "-z", "--no-renames"),
  ]);
  const entries = changes?.split("\0").filter(Boolean);
  const untracked = entries?.filter((entry) => entry.startsWith("??")).length;
  return {
    hasGitFolder: gitFolder !== null,
    gitCliInstalled: gitCli !== null,
    gitCliVersion: gitCli,
    ghCliInstalled: ghCli !== null,
    ghCliVersion: ghCli,
    glabCliInstalled: glabCli !== null,
    glabCliVersion: glabCli,
    remoteOrigin: origin && withoutCredentials(origin.trim()),
    ...(entries && { dirtyFileCount: entries.length - (untracked ?? 0), untrackedFileCount: untracked }),
  };
}

/** null when the program is missing or fails */
async function output(command: string, args: string[]): Promise<string | null> {
  // Looking must not take the lock that the user's own git may need at this moment.
  const env = { ...process.env, GIT_OPTIONAL_LOCKS: "0" };
  const options = { env, timeout: 10_000, maxBuffer: 64 * 1024 * 1024 };
  return run(command, args, options).then(
    ({ stdout }) => stdout,
    () => null,
  );
}

const version = async (command: string): Promise<string | null> =>
  (await output(command, ["--version"]))?.match(/\d+(\.\d+)+/)?.[0] ?? null;

/** The address goes to the model; a token in it must not. */
const withoutCredentials = (address: string) => address.replace(/^([a-z+]+:\/\/)[^/]*@/i, "$1");
