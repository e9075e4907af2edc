import { readFile, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import type { GitHead } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { readHead } from "./readHead";
import { findRepository } from "./repository";

/**
 * Some disks give two changes within this span the same timestamp. So git's answer is only kept if git's files are
 * older than that.
 */
const TIME_GRAIN_MS = 2000;
/** How long git's answer is kept at most. Changes in the user's git settings go unnoticed for that long. */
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
 * Reads the state of the folder's repository. Windows ask often, so git is only started when one of its files has
 * changed.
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
    // An additional git worktree uses the branches of the main one, which lie in another folder.
    const shared = resolve(
      gitDir,
      (await readFile(join(gitDir, "commondir"), "utf8").catch(() => "")).trim(),
    );
    // Git replaces HEAD, the index and the packed refs by renaming, which changes the time of their folder.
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
