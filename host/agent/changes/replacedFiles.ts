import { randomUUID } from "node:crypto";
import { link, lstat, mkdir, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { inPortions } from "../../async/inPortions";
import type { KeptContent } from "../../disk/keepVersion";
import type { State } from "./scanFiles";

/** A file that is gone because a command has moved another one to its place, or to the name that it had just got. */
export interface ReplacedFile {
  filePath: string;
  was: State;
  content: KeptContent;
}

/** What has become of a file during a command. */
export interface Change {
  filePath: string;
  was?: State;
  is?: State;
  /** whether the file that is here now was elsewhere before */
  isMoved: boolean;
}

/**
 * Gives each file a second name in `dir`. If another file is then moved over it, what it held is still on the disk. That
 * takes no space, and no longer for a film than for a letter. Files on another disk than `dir` are left out. This never
 * fails, since the command must run on a full disk too.
 */
export async function holdFiles(paths: Iterable<string>, dir: string) {
  const place = join(dir, randomUUID());
  const names = new Map(Array.from(paths, (path, index) => [path, join(place, String(index))]));
  await mkdir(place, { recursive: true }).catch(() => {});
  await inPortions([...names], ([path, name]) => link(path, name).catch(() => names.delete(path)));
  return { names, letGo: () => rm(place, { recursive: true, force: true }).catch(() => {}) };
}

/**
 * Finds the files over which a command has moved others, as far as their `contents` were read or they're `held` by a second
 * name. `deletes` tells whether the command may also delete files on purpose.
 */
export async function findReplaced(
  changes: readonly Change[],
  deletes: boolean,
  contents: ReadonlyMap<string, { content: Buffer }>,
  held?: ReadonlyMap<string, string>,
): Promise<ReplacedFile[]> {
  const moved = new Map(changes.flatMap(({ is, filePath, isMoved }) => (isMoved ? [[is, filePath]] : [])));
  const newNames = new Set(Array.from(moved.values(), (path) => basename(path)));
  const leftFolders = new Set(
    changes.flatMap(({ was, filePath }) => (was && moved.has(was) ? dirname(filePath) : [])),
  );
  function isReplaced({ filePath, is, isMoved }: Change): boolean {
    if (is) return isMoved;
    // Both files may have got the same new name.
    return newNames.has(basename(filePath)) || (!deletes && leftFolders.has(dirname(filePath)));
  }
  const replaced: ReplacedFile[] = [];
  for (const change of changes) {
    const { filePath, was } = change;
    if (!was || moved.has(was) || !isReplaced(change)) continue;
    const heldAs = held?.get(filePath);
    // It may have been moved to where nobody has looked.
    if (heldAs && (await lstat(heldAs)).nlink > 1) continue;
    const content = contents.get(filePath)?.content ?? (heldAs && { heldAs });
    if (content) replaced.push({ filePath, was, content });
  }
  return replaced;
}
