import { realpath } from "node:fs/promises";
import { basename, relative, sep } from "node:path";
import { GitFailure } from "../system/git/GitFailure";
import { resolveName } from "../system/git/resolveName";
import { runGit } from "../system/git/runGit";
import { gitOnPaths, literal } from "./git/paths";
import { pathOf, readChanges } from "./git/readChanges";

export interface OwnCommit {
  files: string[];
  message: string;
  error?: string;
}

/** The message describes at most this many files, since more might not fit on a command line. */
const DESCRIBED_FILES = 100;
const NAMED_FILES = 5;

function plainMessage(files: string[]): string {
  const names = files.slice(0, NAMED_FILES).map((file) => basename(file));
  const more = files.length - names.length;
  return `Update ${names.join(", ")}${more > 0 ? ` and ${more} more` : ""}`;
}

/**
 * Commits the `written` files, and leaves the user's other changes alone. `permit` throws if git would start a program
 * that the chat may not run.
 */
export async function commitOwnFiles(
  root: string,
  written: string[],
  describe: (compared: string[]) => Promise<string | undefined>,
  permit: () => Promise<void> = async () => {},
): Promise<OwnCommit | undefined> {
  const real = await Promise.all(written.map((path) => realpath(path).catch(() => path)));
  const own = new Set(real.map((path) => relative(root, path).replaceAll(sep, "/")));
  const changes = (await readChanges(root)).filter(({ path }) => own.has(path));
  if (changes.length === 0) return;
  const files = [...new Set(changes.map(pathOf))];
  const newFiles = changes.filter(({ kind }) => kind === "untracked").map(pathOf);
  let message = plainMessage(files);
  let announced: string[] = [];
  try {
    await permit();
    announced = newFiles;
    await gitOnPaths(root, ["add", "-N"], newFiles);
    const base =
      (await resolveName(root, "HEAD")) ??
      (await runGit("unasked", root, ["hash-object", "-t", "tree", "--stdin"])).trim();
    const compared = [base, "--", ...files.slice(0, DESCRIBED_FILES).map(literal)];
    // Nothing is committed if the files on disk are as in the last commit, and only their staged text differs.
    if (
      files.length <= DESCRIBED_FILES &&
      !(await runGit("unasked", root, ["diff", "--name-only", ...compared]))
    )
      return;
    message = (await describe(compared).catch(() => undefined)) ?? message;
    // Writing the message took a while, and the user may have chosen a stricter permission mode since.
    await permit();
    // `--allow-empty` keeps git from reading the status, which could start programs of submodules.
    await gitOnPaths(root, ["commit", "-q", "--only", "--allow-empty", `--message=${message}`], files);
    return { files, message };
  } catch (error) {
    // Takes the new files out of git's index again. With "unasked", this command runs even after the user has stopped
    // git.
    await gitOnPaths(root, ["reset", "-q"], announced, "unasked").catch(() => {});
    return { files, message, error: failureText(error) };
  }
}

/** The text that tells the user of a failure. Git itself gives none when it was killed. */
export const failureText = (error: unknown): string =>
  (error as Error).message ||
  (error instanceof GitFailure && error.code === "STOPPED"
    ? "git was stopped."
    : "git took too long and was stopped.");
