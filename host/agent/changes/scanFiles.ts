import type { Stats } from "node:fs";
import { lstat, opendir } from "node:fs/promises";
import { join } from "node:path";
import { inPortions } from "../../async/inPortions";
import { MADE_HERE } from "../../disk/documents";
import { isInside, staysInside } from "../../disk/followLinks";
import type { WorkTree } from "../../system/git/readWorkTree";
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

export const sizeOf = (state: State): number => Number(state.split(" ")[1]);

/** The watched files, as they are before or after a command. */
export interface Scan {
  /** Files that Git knows are listed even if they're gone. */
  paths: Set<string>;
  /** missing for files that are gone */
  stats: Map<string, Stats>;
  /** false if the project has too many files to watch them all */
  isWhole: boolean;
  workTree?: WorkTree;
}

/** Folders that are left out in a repository, even if they lack their line in `.gitignore`. */
const LEFT_OUT = [".vantre", "node_modules", "venv", ".venv", "__pycache__"];
/**
 * The files that SQLite keeps beside a database while programs use it. If a revert replaced them, later changes to the
 * database could be lost.
 */
const BESIDE_DATABASE = /-(wal|shm|journal)$/;
/**
 * If there are more files, only those in `MADE_HERE` are watched, and the documents in folders that the command names. In
 * a repository, only those count that aren't as in the latest commit.
 */
const MOST_FILES = 1000;
/** If Git takes longer, it isn't asked again for a while. A repository can span the user's whole home folder. */
const PATIENCE_MS = 3000;
const REST_MS = 10 * 60_000;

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

export async function readStats(paths: Iterable<string>): Promise<Map<string, Stats>> {
  const found = new Map<string, Stats>();
  await inPortions([...paths], async (path) => {
    // The file can be missing by now, or locked by another program. No command should fail for that.
    const stats = await lstat(path).catch(() => null);
    if (stats?.isFile()) found.set(path, stats);
  });
  return found;
}

export function stateIn({ stats }: Scan, path: string): State | undefined {
  const found = stats.get(path);
  return found && toState(found);
}

/** The returned function looks at the files that are watched in and for a project, and also at those in `known`. */
export function createScanFiles(threads: Threads) {
  /** Repositories in which Git took too long, and until when it isn't asked again. */
  const resting = new Map<string, number>();

  async function readWorkTree(root: string, folder: string): Promise<WorkTree | undefined> {
    if (Date.now() < (resting.get(root) ?? 0)) return undefined;
    return threads.run(agentTasks.readWorkTree, root, folder, LEFT_OUT, MOST_FILES, PATIENCE_MS).catch(() => {
      resting.set(root, Date.now() + REST_MS);
      return undefined;
    });
  }

  return async (
    folder: string,
    root: string | undefined,
    named: NamedFolders,
    known?: Scan,
  ): Promise<Scan> => {
    const withOwn = known?.isWhole !== false;
    const workTree = withOwn && root ? await readWorkTree(root, folder) : undefined;
    const own = withOwn && !root ? await listFolder(folder, MOST_FILES) : workTree?.changed.keys();
    const isWhole = own !== undefined;
    const made = join(folder, MADE_HERE);
    const ofAgents = (await staysInside(made, folder)) ? await listFolder(made) : [];
    const ofNamed = await named.listDocuments((place) => isWhole && isInside(place, folder));
    const found = [...(known?.paths ?? []), ...(ofAgents ?? []), ...(own ?? []), ...ofNamed];
    const paths = new Set(found.filter((path) => !BESIDE_DATABASE.test(path)));
    return { paths, isWhole, workTree, stats: await readStats(paths) };
  };
}
