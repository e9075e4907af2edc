import { readFile, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import type { GitHead } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { readHead } from "./readHead";
import { findRepository } from "./repository";

/**
 * On some disks, a file that changes twice within this time has the same timestamp after both changes. So `checkHead`
 * keeps git's answer only if git's files have been unchanged for longer than this.
 */
const TIME_GRAIN_MS = 2000;
/**
 * Git's answer is kept for at most this long. It may also depend on the user's own git settings, which aren't watched
 * for changes.
 */
const LONGEST_KEPT_MS = 5 * 60_000;

interface Reading {
  answer: GitHead | GitFailure;
  /** the files and folders that git changes whenever the answer changes */
  paths: string[];
  times: number[];
  readAt: number;
}

const readings = new Map<string, Reading>();

/**
 * Returns which branch and commit the folder's repository is at. Vantre's windows ask for this every few seconds. To
 * save time, the last answer is returned again until one of git's files has changed.
 */
export async function checkHead(folder: string): Promise<GitHead> {
  for (const [known, { readAt }] of readings)
    if (Math.abs(Date.now() - readAt) > LONGEST_KEPT_MS) readings.delete(known);
  let reading = readings.get(folder);
  if (!reading || `${await changeTimes(reading.paths)}` !== `${reading.times}`) {
    readings.delete(folder);
    const readAt = Date.now();
    const { answer, paths } = await askGit(folder);
    reading = { answer, paths, times: await changeTimes(paths), readAt };
    if (Math.max(...reading.times) < readAt - TIME_GRAIN_MS) readings.set(folder, reading);
  }
  if (reading.answer instanceof GitFailure) throw reading.answer;
  return reading.answer;
}

async function askGit(folder: string): Promise<Pick<Reading, "answer" | "paths">> {
  const paths = [folder, ...foldersUpFrom(folder).map((above) => join(above, ".git"))];
  try {
    const repository = await findRepository(folder);
    const { refFolders, branches: _, ...answer } = await readHead(repository);
    const { gitDir } = repository;
    // If this is an additional git worktree, its branches are stored in the `.git` folder of the main worktree. The
    // file `commondir` holds the path of that folder.
    const shared = resolve(
      gitDir,
      (await readFile(join(gitDir, "commondir"), "utf8").catch(() => "")).trim(),
    );
    // The answer also depends on the files HEAD, `index` and `packed-refs`. It's enough to list their folders: git
    // replaces these files by renaming new ones, which changes the folder's timestamp.
    paths.push(gitDir, shared, ...["config", "reftable", ...refFolders].map((name) => join(shared, name)));
    return { answer, paths: [...new Set([...paths, join(gitDir, "reftable")])] };
  } catch (error) {
    if (error instanceof GitFailure && error.code === "NOT_A_REPO") return { answer: error, paths };
    throw error;
  }
}

const foldersUpFrom = (folder: string): string[] =>
  dirname(folder) === folder ? [folder] : [folder, ...foldersUpFrom(dirname(folder))];

const changeTimes = (paths: string[]): Promise<number[]> =>
  Promise.all(paths.map(async (path) => (await stat(path).catch(() => null))?.ctimeMs ?? 0));
