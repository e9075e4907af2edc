import type { Stats } from "node:fs";
import { lstat, opendir, readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { inPortions } from "../../async/inPortions";
import { MADE_HERE, OFFICE_DOCUMENT } from "../../disk/documents";
import { isInside, staysInside } from "../../disk/followLinks";
import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { followOwnWrites, isWrittenSince } from "../../disk/ownWrites";
import type { ChangeSource } from "../../fileChanges/chatWrite";
import { type Rename, withoutReplacing } from "../../fileChanges/createRenames";
import { findRoot } from "../../fileChanges/takeUpCommits";
import type { CommittedFile, WorkTree } from "../../system/git/readWorkTree";
import type { Threads } from "../../threads/threads";
import { agentTasks } from "../threadTasks";
import { type NamedFolders, NO_DOCUMENT } from "./namedFolders";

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
  /** whether the command itself has made the change, as far as is known */
  isItsWork: boolean;
  /** set if the file had changes that weren't committed, and is now as in the latest commit */
  isAsCommitted: boolean;
  /** what a document has held in between. The user can have saved it in an office program, and the command then wrote over it. */
  between: ReadFile[];
}

interface ReadFile {
  state: State;
  content: Buffer;
}

export interface CommandChanges {
  files: ChangedFile[];
  /** files that the command has renamed, and perhaps changed too */
  renamed: Rename[];
  source: ChangeSource;
}

export interface WatchedCommand {
  /**
   * Finds what the command has changed so far, since it began or the file was last written in Vantre. With `only`, looks
   * at no other files.
   */
  findChanges(only?: ReadonlySet<string>): Promise<CommandChanges>;
  /** Call this when the command has ended. */
  endFollowing(): void;
}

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
/** The time of a change can be noted this much too early. */
const CLOCK_TICK_MS = 20;
/** Git keeps only this part of inode numbers. */
const GIT_NUMBERS = 2 ** 32;
/** So often, it's looked whether an office document was saved while a command runs. */
const LOOK_MS = 1000;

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

async function readStats(paths: Iterable<string>): Promise<Map<string, Stats>> {
  const found = new Map<string, Stats>();
  await inPortions([...paths], async (path) => {
    // The file can be missing by now, or locked by another program. No command should fail for that.
    const stats = await lstat(path).catch(() => null);
    if (stats?.isFile()) found.set(path, stats);
  });
  return found;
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

  /** Reads the committed contents of files, whose paths are the maps' keys. */
  async function readCommitted(
    root: string | undefined,
    files: ReadonlyMap<string, CommittedFile>,
  ): Promise<Map<string, Buffer>> {
    if (!root || files.size === 0) return new Map();
    const contents = await threads.run(agentTasks.readCheckedOut, root, files).catch(() => []);
    return new Map(
      Array.from(contents, ([path, { buffer, byteOffset, length }]) => [
        path,
        Buffer.from(buffer, byteOffset, length),
      ]),
    );
  }

  /** Lists the files that are watched. `isWhole` is false if the project has too many for that. */
  async function list(folder: string, root: string | undefined, named: NamedFolders, withOwn: boolean) {
    const made = join(folder, MADE_HERE);
    const paths = new Set((await staysInside(made, folder)) ? await listFolder(made) : []);
    const workTree = withOwn && root ? await readWorkTree(root, folder) : undefined;
    const own =
      withOwn && !root ? await listFolder(folder, MOST_FILES) : workTree && [...workTree.changed.keys()];
    for (const path of own ?? []) paths.add(path);
    const isWhole = own !== undefined;
    for (const path of await named.listDocuments((place) => isWhole && isInside(place, folder)))
      paths.add(path);
    return { paths, isWhole, workTree };
  }

  /** Reads the files as they are before a command. Of those outside the project, only named ones are downloaded. */
  async function readContents(
    folder: string,
    files: ReadonlyMap<string, Stats>,
    { isNamed }: NamedFolders,
  ): Promise<typeof lastRead> {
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
   * returns true never count as the command's work. `followsSaves` costs a little for as long as the command runs.
   */
  return async (
    folder: string,
    named: NamedFolders,
    isOthers: (path: string) => boolean,
    followsSaves: boolean,
  ): Promise<WatchedCommand> => {
    const [began, beganOnClock] = [Date.now(), performance.now()];
    const root = await findRoot(join(folder, "any"));
    const listed = await list(folder, root, named, true);
    const old = await readStats(listed.paths);
    const contents = await readContents(folder, old, named);
    /** Files that were written in Vantre since the command began. Later changes in them are the command's work. */
    const written = new Set<string>();
    const saves = new Map<string, ReadFile[]>();
    for (const path of contents.keys()) if (followsSaves && OFFICE_DOCUMENT.test(path)) saves.set(path, []);
    const noteSaves = () =>
      inPortions([...saves], async ([path, known]) => {
        const stats = await lstat(path).catch(() => null);
        const state = stats && toState(stats);
        if (!state || state === (known.at(-1) ?? contents.get(path))?.state || stats.size > MOST_BYTES)
          return;
        const content = await readFile(path).catch(() => null);
        if (content) known.push({ state, content });
      });
    const looking = saves.size > 0 ? setInterval(noteSaves, LOOK_MS).unref() : undefined;
    const endFollowingWrites = followOwnWrites(async (path) => {
      if (!isInside(path, folder) && !listed.paths.has(path)) return;
      const stats = (await readStats([path])).get(path);
      const content = stats && stats.size <= MOST_BYTES && (await readFile(path).catch(() => null));
      if (!content) return;
      old.set(path, stats);
      contents.set(path, { state: toState(stats), content });
      for (const paths of [listed.paths, written]) paths.add(path);
    });

    /**
     * Finds files whose uncommitted changes the command has thrown away before it made a commit, for example with
     * `git checkout FILE && git commit`. They're then as they were in the latest commit before.
     */
    async function findDiscarded(paths: string[], present: ReadonlyMap<string, Stats>, workTree?: WorkTree) {
      const discarded = new Set<string>();
      if (!root || !workTree || workTree.stashes !== listed.workTree?.stashes) return discarded;
      const earlier = new Map(
        paths.flatMap((path): [string, CommittedFile][] => {
          const file = listed.workTree?.changed.get(path);
          return file && present.has(path) && !workTree.changed.has(path) ? [[path, file]] : [];
        }),
      );
      for (const [path, committed] of await readCommitted(root, earlier)) {
        const content = await readFile(path).catch(() => null);
        if (content && committed.equals(content)) discarded.add(path);
      }
      return discarded;
    }

    /** Finds out which of the files in `older` were renamed. They still have their inode numbers from before. */
    async function findRenamed(
      older: readonly string[],
      present: ReadonlyMap<string, Stats>,
      inGit: ReadonlyMap<string, CommittedFile>,
    ): Promise<Rename[]> {
      if (!older.length) return [];
      const ofGit = root ? await threads.run(agentTasks.readNumbers, root, inGit).catch(() => []) : [];
      const former = new Map([...ofGit, ...Array.from(old, ([path, { ino }]) => [ino, path] as const)]);
      const renamed = older.flatMap((to) => {
        const { ino = 0 } = present.get(to) ?? {};
        const from = former.get(ino) ?? former.get(ino % GIT_NUMBERS);
        return from && present.get(from)?.ino !== ino ? { from, to } : [];
      });
      return withoutReplacing(renamed, (path) => old.has(path) || inGit.has(path));
    }

    async function findChanges(only?: ReadonlySet<string>): Promise<CommandChanges> {
      const { paths, workTree, isWhole } = await list(folder, root, named, listed.isWhole);
      const all = new Set([...listed.paths, ...paths]);
      const present = await readStats(all);
      /** Whether the file was there before. It can have been elsewhere, or ignored by Git. Some disks don't tell that. */
      const isOlder = ({ birthtimeMs, ctimeMs }: Stats) => (birthtimeMs || ctimeMs) < began - CLOCK_TICK_MS;

      /** Whether the file has changed, and nobody but the command is known to have done it. */
      function isOfCommand(path: string): boolean {
        if (isOthers(path)) return false;
        const [was, is] = [old.get(path), present.get(path)];
        const state = is && toState(is);
        if (listed.paths.has(path) && state === (was && toState(was))) return false;
        // Another command has just ended, and the user's version of a document is now kept here.
        if (!was && basename(dirname(path)) === EARLIER_VERSIONS) return false;
        const other = left.get(path);
        const isOfOther = other !== undefined && other.at > beganOnClock && other.is === state;
        return !isOfOther && (written.has(path) || !isWrittenSince(beganOnClock, path));
      }
      const changed = [...all].filter((path) => (!only || only.has(path)) && isOfCommand(path));
      /** Where Git holds the content of files that were as in the latest commit. */
      const inGit = new Map(
        changed.flatMap((path): [string, CommittedFile][] => {
          const file = !listed.paths.has(path) && workTree?.changed.get(path);
          return file ? [[path, file]] : [];
        }),
      );
      const older = changed.filter((path) => {
        const is = present.get(path);
        return is && isOlder(is);
      });
      /** Files that the command has renamed or moved here, or that Git has ignored until now. */
      const brought = new Set(older.filter((path) => !old.has(path) && !inGit.has(path)));
      const isComplete = isWhole && listed.isWhole && changed.length - brought.size <= MOST_CHANGED;
      const isSameVersion = workTree?.version === listed.workTree?.version;
      const source = !isComplete ? "unknown" : isSameVersion ? "command" : "git";
      const committed = await readCommitted(source === "command" ? root : undefined, inGit);
      const discarded =
        source === "git" ? await findDiscarded(changed, present, workTree) : new Set<string>();
      const renamed = source === "command" ? await findRenamed(older, present, inGit) : [];
      const renamedTo = new Set(renamed.map(({ to }) => to));
      const sizeBefore = (path: string) =>
        inGit.has(path) ? committed.get(path)?.length : old.get(path)?.size;
      const goneSizes = new Set(changed.filter((path) => !present.has(path)).map(sizeBefore));
      const files = changed.flatMap((filePath): ChangedFile | [] => {
        const [was, is] = [old.get(filePath), present.get(filePath)];
        const file = inGit.get(filePath);
        const known = was ? contents.get(filePath)?.content : null;
        const before = file ? committed.get(filePath) : known;
        left.set(filePath, { is: is && toState(is), at: performance.now() });
        if (before === undefined || (is && is.size > MOST_BYTES)) return [];
        // A revert would delete the user's only copy, unless the file was renamed and gets its old name back.
        if (brought.has(filePath) && !renamedTo.has(filePath) && !goneSizes.has(is?.size)) return [];
        return {
          filePath,
          was: was && toState(was),
          is: is && toState(is),
          before,
          mode: was?.mode ?? file?.mode,
          isItsWork: source === "command" || discarded.has(filePath),
          isAsCommitted:
            is !== undefined &&
            listed.workTree?.changed.has(filePath) === true &&
            workTree?.changed.has(filePath) === false,
          between: (saves.get(filePath) ?? []).filter(({ state }) => state !== (is && toState(is))),
        };
      });
      return { files, renamed, source };
    }
    return {
      findChanges,
      endFollowing: () => {
        clearInterval(looking);
        endFollowingWrites();
      },
    };
  };
}
