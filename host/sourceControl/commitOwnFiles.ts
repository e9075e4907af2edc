import { basename, join } from "node:path";
import type { GitErrorCode } from "../../contract";
import { followLinks } from "../disk/followLinks";
import { AUTOMATIC } from "../system/git/automaticCommits";
import { GitFailure } from "../system/git/GitFailure";
import { pathInGit } from "../system/git/pathInGit";
import { gitOnPaths, literal } from "../system/git/paths";
import { resolveName } from "../system/git/resolveName";
import { runGit } from "../system/git/runGit";
import { findRenamedWith } from "./findRenamedWith";
import { type Change, isUntracked, pathOf, readChanges } from "./git/readChanges";

export interface OwnCommit {
  files: string[];
  message: string;
  error?: string;
}

/**
 * The changes of at most this many files are used to write the commit message. The paths of more files might not fit on
 * git's command line.
 */
const DESCRIBED_FILES = 100;
const NAMED_FILES = 5;

function plainMessage(files: string[]): string {
  const names = files.slice(0, NAMED_FILES).map((file) => basename(file));
  const more = files.length - names.length;
  return `Update ${names.join(", ")}${more > 0 ? ` and ${more} more` : ""}`;
}

export interface OwnFiles {
  /** the files that an agent has changed */
  written: string[];
  /** files that aren't committed even if they were written */
  leftOut?: string[];
}

/** Returns the changes that a commit of an agent's work takes. */
async function listOwnChanges(root: string, { written, leftOut = [] }: OwnFiles): Promise<Change[]> {
  const real = await Promise.all(written.map((path) => followLinks(path).catch(() => path)));
  const own = new Set(real.flatMap((path) => (leftOut.includes(path) ? [] : pathInGit(root, path))));
  const changes = await readChanges(root);
  // A renamed file is committed with both paths or not at all. The old path alone would delete it for others.
  for (const paths of await findRenamedWith(own, root, changes)) {
    const isLeftOut = paths.some((path) => leftOut.includes(join(root, path)));
    for (const path of paths)
      if (isLeftOut) own.delete(path);
      else own.add(path);
  }
  return changes.filter((change) => bothPaths(change).some((path) => own.has(path)));
}

/** A staged rename is one change with two paths. A commit of only one would hold the file twice or not at all. */
const bothPaths = ({ path, origPath = path }: Change) => [origPath, path];

/**
 * Commits the files that an agent has changed, without the user's other changes. If one of them was renamed with its folder,
 * the other files in it are committed too. `describe` writes the commit message. That takes a while, and the user may revert
 * the agent's changes meanwhile. So `findOwn` is called before and after it. `permit` throws an error if the user has
 * switched to another branch, or if the commit would start a program that the agent may not run, such as a git hook.
 */
export async function commitOwnFiles(
  root: string,
  findOwn: () => Promise<OwnFiles>,
  describe: (compared: string[]) => Promise<string | undefined>,
  permit: () => Promise<void> = async () => {},
): Promise<OwnCommit | undefined> {
  let files: string[] = [];
  const newFiles = new Set<string>();
  /** Finds the files to commit. If any has changed, returns git's arguments for comparing them with the last commit. */
  async function compare(): Promise<string[] | undefined> {
    const changes = await listOwnChanges(root, await findOwn());
    files = [...new Set(changes.flatMap(bothPaths))];
    if (files.length === 0) return;
    await permit();
    const untracked = changes.filter(isUntracked).map(pathOf);
    for (const path of untracked) newFiles.add(path);
    await gitOnPaths(root, ["add", "-N"], untracked);
    const base =
      (await resolveName(root, "HEAD")) ??
      (await runGit("unasked", root, ["hash-object", "-t", "tree", "--stdin"])).trim();
    const compared = [base, "--", ...files.slice(0, DESCRIBED_FILES).map(literal)];
    // The files on disk can be the same as in the last commit even if the user has staged another version of them.
    const mayDiffer =
      files.length > DESCRIBED_FILES ||
      (await runGit("unasked", root, ["diff", "--name-only", ...compared])) !== "";
    return mayDiffer ? compared : undefined;
  }
  let message: string | undefined;
  try {
    const compared = await compare();
    if (!compared) return;
    message = await describe(compared).catch(() => undefined);
    if (!(await compare())) return;
    message ??= plainMessage(files);
    // Without `--allow-empty`, git would first look for changes in submodules too, and could start programs that their
    // settings name.
    const args = ["commit", "-q", "--only", "--allow-empty", `--message=${message}`];
    await gitOnPaths(root, args, files, "asked", { GIT_REFLOG_ACTION: AUTOMATIC });
    // A hook may have tidied the files. Git then leaves them staged as they were before.
    await gitOnPaths(root, ["reset", "-q"], files, "unasked").catch(() => {});
    return { files, message };
  } catch (error) {
    if (files.length === 0) throw error;
    return { files, message: message ?? plainMessage(files), error: failureText(error) };
  } finally {
    // New files that weren't committed mustn't stay in git's index. If they are deleted later, git would list them as
    // deleted. If the user has stopped git, only commands with "unasked" still run.
    await gitOnPaths(root, ["reset", "-q"], [...newFiles], "unasked").catch(() => {});
  }
}

/** What has happened if git itself gives no reason. */
const REASONS: Partial<Record<GitErrorCode, string>> = {
  STOPPED: "git was stopped.",
  TIMEOUT: "git took too long and was stopped.",
  REMOTE_AHEAD: "The remote has commits that you don't have yet. Pull them first, then push again.",
};

/** Returns the text that tells the user why git has failed. */
export const failureText = (error: unknown): string =>
  (error as Error).message ||
  (error instanceof GitFailure && REASONS[error.code]) ||
  "git couldn't complete that.";
