import { readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { isInside } from "../../disk/followLinks";
import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { followOwnWrites, isWrittenSince } from "../../disk/ownWrites";
import type { ChangeSource } from "../../fileChanges/chatWrite";
import { inSteps, type Rename, withoutReplacing } from "../../fileChanges/renames";
import { findRoot } from "../../fileChanges/repositories";
import type { CommittedFile } from "../../system/git/readWorkTree";
import type { Threads } from "../../threads/threads";
import { agentTasks } from "../threadTasks";
import { watchMoves } from "./movedFiles";
import type { NamedFolders } from "./namedFolders";
import { createReadBefore, MOST_BYTES } from "./readBefore";
import { type Change, findReplaced, holdFiles } from "./replacedFiles";
import { createScanFiles, readStats, type Scan, type State, sizeOf, stateIn, toState } from "./scanFiles";

/** A file that a command has changed, made or deleted. */
export interface ChangedFile {
  /** absolute */
  filePath: string;
  /** missing if there was no file, or if it was as in Git's latest commit */
  was?: State;
  /** missing if there is no file now */
  is?: State;
  /** the content before the command; null if there was no file */
  before: Buffer | null;
  mode?: number;
  /** false if Git has brought the change, for example in a checkout, or if too much has changed to tell */
  isItsWork: boolean;
  /** whether the command has thrown away changes that weren't committed, so that the file is as in the latest commit */
  isDiscarded: boolean;
}

type PathTest = (path: string) => boolean;
type CommittedFiles = ReadonlyMap<string, CommittedFile>;

/** A command that changes more files has unpacked or copied something. */
const MOST_CHANGED = 300;
/** The words for deleting files in shells and in the languages of most scripts. */
const DELETES = /\b(rm|unlink|remove|rmtree|rmSync|del|trash|Remove-Item)\b|-delete\b/;
/** The time of a change can be noted this much too early. */
const CLOCK_TICK_MS = 20;
/** Git keeps only this part of inode numbers. */
const GIT_NUMBERS = 2 ** 32;

/** Tells where Git holds the latest committed content of those files that differ from it. */
function committedIn({ workTree }: Scan, paths: readonly string[]): CommittedFiles {
  const files = new Map<string, CommittedFile>();
  for (const path of paths) {
    const file = workTree?.changed.get(path);
    if (file) files.set(path, file);
  }
  return files;
}

/**
 * A revert deletes the files that a command seems to have made. The returned function tells whether that would be the user's
 * only copy, since the command has just moved the file here. It isn't if the revert also writes the file anew where it was.
 * `brought` has the files that certainly were elsewhere before.
 */
function findOnlyCopies(
  changes: readonly Change[],
  brought: ReadonlySet<string>,
  renamed: readonly Rename[],
  contentBefore: (path: string) => Buffer | null | undefined,
): (change: Change) => boolean {
  const known = new Set(renamed.flatMap(({ from, to }) => (contentBefore(from) ? to : [])));
  const gone = changes.filter(({ is }) => !is);
  const knownSizes = new Set(gone.map(({ filePath }) => contentBefore(filePath)?.length));
  const unread = new Set(gone.flatMap(({ filePath, was }) => (was && !contentBefore(filePath) ? was : [])));
  return ({ filePath, is }) =>
    is !== undefined &&
    (unread.has(is) || (brought.has(filePath) && !known.has(filePath) && !knownSizes.has(sizeOf(is))));
}

/** Finds out which files the commands of agents change, and what was in them before. */
export function createChangedFiles(threads: Threads) {
  const scan = createScanFiles(threads);
  const readBefore = createReadBefore();
  /** How commands have left the files that they changed, and when they ended. */
  const left = new Map<string, { is?: State; at: number }>();

  /** Reads the committed contents of files. The maps' keys are their paths. */
  async function readCommitted(root: string | undefined, files: CommittedFiles) {
    if (!root || files.size === 0) return new Map<string, Buffer>();
    const read = await threads.run(agentTasks.readCheckedOut, root, files).catch(() => []);
    // A thread hands over plain bytes.
    const toBuffer = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
    return new Map(Array.from(read, ([path, bytes]) => [path, toBuffer(bytes)]));
  }

  /**
   * Call this before a command starts. `folder` is the project's, with all links followed. Files for which `isOthers`
   * returns true never count as the command's work. Call `endFollowing` when it has ended. If it moves files over others,
   * these stay in `heldDir` until you call `letGo`.
   */
  return async (
    command: string,
    folder: string,
    named: NamedFolders,
    isOthers: PathTest,
    heldDir?: string,
  ) => {
    const findMoved = await watchMoves(command, folder);
    const [began, beganOnClock] = [Date.now(), performance.now()];
    const root = await findRoot(join(folder, "any"));
    const before = await scan(folder, root, named);
    /** What the files held when the command began, or when they were last written in Vantre. */
    const contents = await readBefore(folder, before.stats, named);
    const held = heldDir && named.mayMove ? await holdFiles(before.stats.keys(), heldDir) : undefined;
    /** Files that were written in Vantre since the command began. Later changes in them are the command's work. */
    const written = new Set<string>();
    const endFollowing = followOwnWrites(async (path) => {
      if (!isInside(path, folder) && !before.paths.has(path)) return;
      const stats = (await readStats([path])).get(path);
      const content = stats && stats.size <= MOST_BYTES && (await readFile(path).catch(() => null));
      if (!content) return;
      before.stats.set(path, stats);
      contents.set(path, { state: toState(stats), content });
      for (const paths of [before.paths, written]) paths.add(path);
    });

    /** Whether the file has changed, and nobody but the command is known to have done it. */
    function isOfCommand(path: string, now: Scan): boolean {
      if (isOthers(path)) return false;
      const [was, is] = [stateIn(before, path), stateIn(now, path)];
      if (before.paths.has(path) && is === was) return false;
      // Another command has just ended, and the user's version of a document is now kept here.
      if (!was && basename(dirname(path)) === EARLIER_VERSIONS) return false;
      const other = left.get(path);
      if (other && other.at > beganOnClock && other.is === is) return false;
      return written.has(path) || !isWrittenSince(beganOnClock, path);
    }

    /**
     * Finds files whose uncommitted changes the command has thrown away. If it has then made a commit, for example with
     * `git checkout FILE && git commit`, they're as they were in the latest commit before.
     */
    async function findDiscarded(changed: readonly string[], now: Scan, source: ChangeSource) {
      const isClean = (path: string) => now.stats.has(path) && now.workTree?.changed.has(path) === false;
      const cleaned = committedIn(before, changed.filter(isClean));
      if (source === "command") return new Set(cleaned.keys());
      const discarded = new Set<string>();
      if (source === "unknown" || now.workTree?.stashes !== before.workTree?.stashes) return discarded;
      for (const [path, committed] of await readCommitted(root, cleaned)) {
        const content = await readFile(path).catch(() => null);
        if (content && committed.equals(content)) discarded.add(path);
      }
      return discarded;
    }

    /** Finds out which of the files in `older` were renamed. They still have their inode numbers from before. */
    async function findRenamed(older: readonly string[], { stats }: Scan, inGit: CommittedFiles) {
      if (!older.length) return [];
      const ofGit = root ? await threads.run(agentTasks.readNumbers, root, inGit).catch(() => []) : [];
      const others = Array.from(before.stats, ([path, { ino }]) => [ino, path] as const);
      const former = new Map([...ofGit, ...others]);
      const renamed = older.flatMap((to) => {
        const { ino = 0 } = stats.get(to) ?? {};
        const from = former.get(ino) ?? former.get(ino % GIT_NUMBERS);
        return from && stats.get(from)?.ino !== ino ? { from, to } : [];
      });
      return withoutReplacing(renamed, (path) => before.stats.has(path) || inGit.has(path));
    }

    /**
     * Finds what the command has changed so far, since it began or the file was last written in Vantre. With `only`, looks
     * at no other files. `renamed` has the files and folders that it has renamed, and perhaps changed too. `isTooMuch` tells
     * whether the review has to leave out any of it.
     */
    async function findChanges(only?: ReadonlySet<string>) {
      const now = await scan(folder, root, named, before);
      const changed = [...now.paths].filter((path) => (!only || only.has(path)) && isOfCommand(path, now));
      const unknown = changed.filter((path) => !before.paths.has(path));
      /** Where Git holds the content of files that were as in the latest commit. */
      const inGit = committedIn(now, unknown);
      /** Files that were there before. They can have been elsewhere, or ignored by Git. Some disks don't tell that. */
      const older = new Set(
        changed.filter((path) => {
          const { birthtimeMs, ctimeMs = began } = now.stats.get(path) ?? {};
          return (birthtimeMs || ctimeMs) < began - CLOCK_TICK_MS;
        }),
      );
      /** Files that the command has renamed or moved here, or that Git has ignored until now. */
      const brought = new Set([...older].filter((path) => !before.stats.has(path) && !inGit.has(path)));
      const isComplete = now.isWhole && changed.length - brought.size <= MOST_CHANGED;
      const isSameVersion = now.workTree?.version === before.workTree?.version;
      const source: ChangeSource = !isComplete ? "unknown" : isSameVersion ? "command" : "git";
      const states = new Set(changed.map((path) => stateIn(before, path)));
      const changes = changed.map((filePath) => {
        const [was, is] = [stateIn(before, filePath), stateIn(now, filePath)];
        const isAnother = now.stats.get(filePath)?.ino !== before.stats.get(filePath)?.ino;
        const isMoved = is !== undefined && isAnother && (states.has(is) || older.has(filePath));
        left.set(filePath, { is, at: performance.now() });
        return { filePath, was, is, isMoved };
      });
      const replaced = only ? [] : await findReplaced(changes, DELETES.test(command), contents, held?.names);
      const committed = await readCommitted(source === "command" ? root : undefined, inGit);
      const discarded = await findDiscarded(changed, now, source);
      const renamed = source === "command" ? await findRenamed([...older], now, inGit) : [];
      /** Returns null if there was no file, and nothing if its content isn't known. */
      function contentBefore(path: string): Buffer | null | undefined {
        if (inGit.has(path)) return committed.get(path);
        return before.stats.has(path) ? contents.get(path)?.content : null;
      }
      const isOnlyCopy = findOnlyCopies(changes, brought, renamed, contentBefore);
      const files = changes.flatMap((change): ChangedFile | [] => {
        const { filePath, was, is } = change;
        const content = contentBefore(filePath);
        if (content === undefined || (is && sizeOf(is) > MOST_BYTES) || isOnlyCopy(change)) return [];
        return {
          filePath,
          was,
          is,
          before: content,
          mode: (before.stats.get(filePath) ?? inGit.get(filePath))?.mode,
          isItsWork: source === "command" || discarded.has(filePath),
          isDiscarded: discarded.has(filePath),
        };
      });
      const isByGit = now.workTree && before.workTree && !isSameVersion;
      const present = new Set(changes.map(({ is }) => is));
      /** Whether there was too much to read for the review to bring the file back. A film doesn't count. */
      const isUnread = ({ filePath, was }: Change) =>
        contentBefore(filePath) === undefined && !present.has(was) && (!was || sizeOf(was) <= MOST_BYTES);
      const isUntold = before.isWhole || changes.length > 0;
      const isTooMuch = !isByGit && (isComplete ? changes.some(isUnread) : isUntold);
      return { files, renamed: inSteps([...(await findMoved()), ...renamed]), source, replaced, isTooMuch };
    }
    return { contents, findChanges, endFollowing, letGo: held?.letGo };
  };
}
