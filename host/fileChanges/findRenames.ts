import { stat } from "node:fs/promises";
import { join } from "node:path";
import { firstUse } from "../channels/firstUse";
import type { Threads } from "../threads/threads";
import type { Rename } from "./createRenames";
import type { GoneFile } from "./findMoved";
import { openRows, type ReviewedChat } from "./reviewedChat";
import { findRoot } from "./takeUpCommits";
import { fileChangeTasks } from "./threadTasks";

const git = firstUse(() => import("../system/git/runGit"));

/** The agent waits for the answer, and a repository can span the user's whole home folder. */
const PATIENCE_MS = 5000;

/** Lists the files that aren't in the latest commit, without ignored ones. */
async function listNewFiles(root: string): Promise<string[]> {
  const args = ["status", "--porcelain", "-z", "--no-renames", "--untracked-files=all"];
  const status = await (await git()).runGit("unasked", root, args, { limitMs: PATIENCE_MS });
  return status.split("\0").flatMap((entry) => (/^(\?\?|A)/.test(entry) ? join(root, entry.slice(3)) : []));
}

/**
 * Returns which files under review the chat's command has renamed, for example with `mv`. Git is only asked if a file is
 * gone. Without a repository, nothing is found.
 */
export async function findRenames(chat: ReviewedChat, threads: Threads): Promise<Rename[]> {
  const rows = openRows(chat);
  const goneByRoot = new Map<string, GoneFile[]>();
  for (const { filePath: path, written, snapshotId } of rows) {
    if (!written || (await stat(path).catch(() => null))) continue;
    const root = await findRoot(path);
    const file = { path, hash: written, copy: chat.snapshots.pathOf(snapshotId, "written") };
    if (root) goneByRoot.set(root, [...(goneByRoot.get(root) ?? []), file]);
  }
  const known = new Set(rows.map(({ filePath }) => filePath));
  // A file can also get back its old name, which isn't new to Git.
  const oldPaths = rows.flatMap(({ renamed }) => renamed?.from ?? []);
  const found: Rename[] = [];
  for (const [root, gone] of goneByRoot) {
    const places = [...(await listNewFiles(root)), ...oldPaths].filter((path) => !known.has(path));
    found.push(...(await threads.run(fileChangeTasks.findMoved, gone, places, chat.commandsBegan)));
  }
  return found;
}
