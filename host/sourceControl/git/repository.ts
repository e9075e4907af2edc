import { stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { createQueues } from "../../async/inOrder";
import { writtenPath } from "../../disk/writtenPath";
import { GitFailure } from "../../system/git/GitFailure";
import { runGit } from "../../system/git/runGit";
import { shareRuns } from "../../system/git/shareRuns";
import { stoppable } from "../../system/git/stoppable";

export interface Repository {
  /** the top of the working tree, to which all paths are relative; a project may lie below it */
  root: string;
  gitDir: string;
}

/** The repository that a folder lies in. */
export const findRepository = shareRuns(locate);

async function locate(folder: string): Promise<Repository> {
  const found = isAbsolute(folder) ? await stat(folder).catch(() => null) : null;
  if (!found?.isDirectory()) throw new GitFailure("INVALID_PATH", folder);
  const answer = await runGit("unasked", folder, [
    "rev-parse",
    "--show-toplevel",
    "--absolute-git-dir",
  ]).catch((error: GitFailure) => {
    throw /not a git repository/i.test(error.message) ? new GitFailure("NOT_A_REPO", error.message) : error;
  });
  const [root, gitDir] = answer.split("\n").map((path) => writtenPath(folder, path));
  return { root, gitDir };
}

const [writes, talks] = [createQueues(), createQueues()];

/** Whatever changes a repository waits for the change before it. */
export const inWriteQueue = <Result>({ root }: Repository, write: () => Promise<Result>): Promise<Result> =>
  stoppable(root, () => writes(root, write));

/** Talks with a remote wait only for each other: they can take minutes, and would hold up local changes. */
export const inRemoteQueue = <Result>({ root }: Repository, talk: () => Promise<Result>): Promise<Result> =>
  stoppable(root, () => talks(root, talk));
