import type { Stats } from "node:fs";
import { lstat, opendir, readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { inPortions } from "../../async/inPortions";
import { MADE_HERE } from "../../disk/documents";
import { isInside, staysInside } from "../../disk/followLinks";
import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { followOwnWrites, isWrittenSince } from "../../disk/ownWrites";
import type { ChangeSource } from "../../fileChanges/chatWrite";
import { inSteps, withoutReplacing } from "../../fileChanges/createRenames";
import { findRoot } from "../../fileChanges/takeUpCommits";
import type { CommittedFile, WorkTree } from "../../system/git/readWorkTree";
import type { Threads } from "../../threads/threads";
import { agentTasks } from "../threadTasks";
import { watchMoves } from "./movedFiles";
import { type NamedFolders, NO_DOCUMENT } from "./namedFolders";
import { findReplaced, holdFiles } from "./replacedFiles";

/**
 * The date and size of a file, for example "1777646400000 5120". This is enough to recognize a document that an agent
 * has made, even if the user has renamed it or moved it to another project.
 */
export type State = string;

export const toState = ({ mtimeMs, size }: Pick<Stats, "mtimeMs" | "size">): State =>
  `${Math.floor(mtimeMs)} ${size}`;

export const dateOf = (state: State): number => Number.parseInt(state, 10);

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

interface ReadFile {
  state: State;
  content: Buffer;
}

/** The watched files, as they are before or after a command. */
interface Scan {
  /** Files that Git knows are listed even if they're gone. */
  paths: Set<string>;
  /** missing for files that are gone */
  stats: Map<string, Stats>;
  /** false if the project has too many files to watch them all */
  isWhole: boolean;
  workTree?: WorkTree;
}

type PathTest = (path: string) => boolean;
type CommittedFiles = ReadonlyMap<string, CommittedFile>;

/** Folders that are left out in a repository, even if they lack their line in `.gitignore`. */
const LEFT_OUT = [".vantre", "node_modules", "venv", ".venv", "__pycache__"];
/**
 * If there are more files, only those in `MADE_HERE` are watched, and the documents in folders that the command names. In
 * a repository, only those count that aren't as in the latest commit.
 */
const MOST_FILES = 1000;
/**
 * So much is read before a command: first the files that it names, then the smallest. A single larger file is left out,
 * also if the command has made it: it's a film or the like, and would take seconds to read.
 */
const MOST_BYTES = 100_000_000;
/** So long after a command, the files needn't be read again for the next one. */
const KEEP_READ_MS = 60_000;
/** A command that changes more files has unpacked or copied something. */
const MOST_CHANGED = 300;
/** If Git takes longer, it isn't asked again for a while. A repository can span the user's whole home folder. */
const PATIENCE_MS = 3000;
const REST_MS = 10 * 60_000;
/** The words for deleting files in shells and in the languages of most scripts. */
const DELETES = /\b(rm|unlink|remove|rmtree|rmSync|del|trash|Remove-Item)\b|-delete\b/;
/** The time of a change can be noted this much too early. */
const CLOCK_TICK_MS = 20;
/** Git keeps only this part of inode numbers. */
const GIT_NUMBERS = 2 ** 32;

/** Lists the documents and sources in a folder. Returns nothing if it holds more files and folders than `most`. */
async function listFolder(folder: string, most = Number.POSITIVE_INFINITY): Promise<string[] | undefined> {
  let room = most;
  const paths: string[] = [];
  async function add(inner: string): Promise<void> {
    const folders: string[] = [];
    try {
      for await (const entry of await opendir(inner, { bufferSize: 200 })) {
        if (room-- <= 0) return;
        if (NO_DOCUMENT.test(entry.name)) continue;
        if (entry.isDirectory()) folders.push(join(inner, entry.name));
        else if (entry.isFile()) paths.push(join(inner, entry.name));
      }
    } catch {
      // The folder is missing, or can't be read.
    }
    await Promise.all(folders.map(add));
  }
  await add(folder);
  return room < 0 ? undefined : paths;
}

/** Lists what is watched in and for a project. `own` has the files in its folder, unless there are too many. */
async function listWatched(folder: string, named: NamedFolders, own?: Iterable<string>): Promise<string[]> {
  const made = join(folder, MADE_HERE);
  const ofAgents = (await staysInside(made, folder)) ? await listFolder(made) : [];
  const ofNamed = await named.listDocuments((place) => own !== undefined && isInside(place, folder));
  return [...(ofAgents ?? []), ...(own ?? []), ...ofNamed];
}

async function readStats(paths: Iterable<string>): Promise<Map<string, Stats>> {
  const found = new Map<string, Stats>();
  await inPortions([...paths], async (path) => {
    // The file can be missing by now, or locked by another program. No command should fail for that.
    const stats = await lstat(path).catch(() => null);
    if (stats?.isFile()) found.set(path, stats);
  });
  return found;
}

function stateIn({ stats }: Scan, path: string): State | undefined {
  const found = stats.get(path);
  return found && toState(found);
}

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
 * Whether a file lies in the cloud only, for example in OneDrive. It would be downloaded if it were read. Some disks also
 * tell of tiny files that they take no space.
 */
const isInCloud = ({ blocks, size }: Stats): boolean => blocks === 0 && size > 4096;

/** Finds out which files the commands of agents change, and what was in them before. */
export function createChangedFiles(threads: Threads) {
  /** The files that were last read, by their path. */
  let lastRead = new Map<string, ReadFile>();
  let forgetRead: NodeJS.Timeout | undefined;
  /** How commands have left the files that they changed, and when they ended. */
  const left = new Map<string, { is?: State; at: number }>();
  /** Repositories in which Git took too long, and until when it isn't asked again. */
  const resting = new Map<string, number>();

  async function readWorkTree(root: string, folder: string): Promise<WorkTree | undefined> {
    if (Date.now() < (resting.get(root) ?? 0)) return undefined;
    return threads.run(agentTasks.readWorkTree, root, folder, LEFT_OUT, MOST_FILES, PATIENCE_MS).catch(() => {
      resting.set(root, Date.now() + REST_MS);
      return undefined;
    });
  }

  /** Reads the committed contents of files. The maps' keys are their paths. */
  async function readCommitted(root: string | undefined, files: CommittedFiles) {
    if (!root || files.size === 0) return new Map<string, Buffer>();
    const read = await threads.run(agentTasks.readCheckedOut, root, files).catch(() => []);
    // A thread hands over plain bytes.
    const toBuffer = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
    return new Map(Array.from(read, ([path, bytes]) => [path, toBuffer(bytes)]));
  }

  /** Looks at the files that are watched in and for a project, and also at those in `known`. */
  async function scan(folder: string, root: string | undefined, named: NamedFolders, known?: Scan) {
    const withOwn = known?.isWhole !== false;
    const workTree = withOwn && root ? await readWorkTree(root, folder) : undefined;
    const own = withOwn && !root ? await listFolder(folder, MOST_FILES) : workTree?.changed.keys();
    const isWhole = own !== undefined;
    const paths = new Set([...(known?.paths ?? []), ...(await listWatched(folder, named, own))]);
    return { paths, isWhole, workTree, stats: await readStats(paths) };
  }

  /** Reads the files as they are before a command. Of those outside the project, only named ones are downloaded. */
  async function readContents(folder: string, files: Scan["stats"], { isNamed }: NamedFolders) {
    const read: typeof lastRead = new Map();
    let room = MOST_BYTES;
    const isNear = ([path, stats]: [string, Stats]) =>
      !isInCloud(stats) || isInside(path, folder) || isNamed(path);
    const near = [...files].filter(isNear);
    const fits = near.reduce((sum, [, { size }]) => sum + size, 0) <= room;
    const inOrder = near.map(([path, stats]) => ({
      path,
      stats,
      // Named files come first, unless a single one is too large anyway.
      rank: !fits && isNamed(path) ? stats.size - MOST_BYTES : stats.size,
    }));
    for (const { path, stats } of inOrder.sort((a, b) => a.rank - b.rank)) {
      room -= stats.size;
      if (room < 0) break;
      const state = toState(stats);
      const known = lastRead.get(path);
      // If this fails, another program has locked the file, so the command can't write it either.
      const content = known?.state === state ? known.content : await readFile(path).catch(() => null);
      if (content) read.set(path, { state, content });
    }
    lastRead = read;
    clearTimeout(forgetRead);
    forgetRead = setTimeout(() => {
      lastRead = new Map();
    }, KEEP_READ_MS).unref();
    return read;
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
    const findMoved = watchMoves(command, folder);
    const [began, beganOnClock] = [Date.now(), performance.now()];
    const root = await findRoot(join(folder, "any"));
    const before = await scan(folder, root, named);
    /** What the files held when the command began, or when they were last written in Vantre. */
    const contents = await readContents(folder, before.stats, named);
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
      const isComplete = now.isWhole && before.isWhole && changed.length - brought.size <= MOST_CHANGED;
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
      const renamedTo = new Set(renamed.flatMap(({ from, to }) => (contentBefore(from) ? to : [])));
      const gone = changed.filter((path) => !now.stats.has(path));
      const goneSizes = new Set(gone.map((path) => contentBefore(path)?.length));
      /** The states of files that no revert can write anew where they were. */
      const unread = new Set(gone.map((path) => (contentBefore(path) ? undefined : stateIn(before, path))));
      const files = changes.flatMap(({ filePath, was, is }): ChangedFile | [] => {
        const content = contentBefore(filePath);
        const size = now.stats.get(filePath)?.size ?? 0;
        if (content === undefined || size > MOST_BYTES) return [];
        // A revert would delete the user's only copy, unless it writes the file anew where it was before.
        if (is && unread.has(is)) return [];
        if (brought.has(filePath) && !renamedTo.has(filePath) && !goneSizes.has(size)) return [];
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
      const isUnread = ({ filePath, was }: (typeof changes)[number]) =>
        contentBefore(filePath) === undefined &&
        !present.has(was) &&
        (before.stats.get(filePath)?.size ?? 0) <= MOST_BYTES;
      const isUntold = before.isWhole || changes.length > 0;
      const isTooMuch = !isByGit && (isComplete ? changes.some(isUnread) : isUntold);
      return { files, renamed: inSteps([...findMoved(), ...renamed]), source, replaced, isTooMuch };
    }
    return { contents, findChanges, endFollowing, letGo: held?.letGo };
  };
}
