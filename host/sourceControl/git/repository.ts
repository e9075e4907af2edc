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

export const inWriteQueue = <Result>({ root }: Repository, write: () => Promise<Result>): Promise<Result> =>
  stoppable(root, () => writes(root, write));

/** Pushes, pulls and fetches have a queue of their own, since they can take minutes. */
export const inRemoteQueue = <Result>({ root }: Repository, talk: () => Promise<Result>): Promise<Result> =>
  stoppable(root, () => talks(root, talk));
