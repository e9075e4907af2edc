import { createHash } from "node:crypto";
import type { Stats } from "node:fs";
import { lstat, mkdir, readdir, readFile, readlink, realpath, rm, rmdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, relative } from "node:path";
import { hostText, TEST_RUNS, type TestFiles } from "../../contract";
import { keepVersion } from "../disk/keepVersion";
import { isWrittenSince } from "../disk/ownWrites";
import { moveToTrash } from "../system/trash/moveToTrash";
import type { TellUser } from "../windows/tellUser";

/**
 * These don't belong to the tests: installed packages, what tools build or cache, and files that macOS and Windows add
 * to a folder when the user looks into it.
 */
const IGNORED = new Set(["node_modules", "__pycache__", ".pytest_cache", "target", ".DS_Store", "Thumbs.db"]);
export const TEST_SOURCE = /(test|spec)[^/\\]*\.([cm]?[jt]sx?|py|rb|go|rs|java|kt|cs|php|c|cc|cpp|sh)$/i;
/** What people write among their tests. Test runs mostly write other kinds of files. */
const BY_HAND = /\.([cm]?[jt]sx?|py|rb|go|rs|java|kt|cs|php|c|cc|cpp|sh|json|ya?ml|csv|md|txt)$/i;
const LARGEST_FILE = 8 * 1024 * 1024;

const look = (path: string): Promise<Stats | null> => lstat(path).catch(() => null);

/** Yields a folder and everything in it, each folder before its content. Links aren't followed. */
async function* walk(path: string): AsyncGenerator<{ path: string; entry: Stats }> {
  const entry = await look(path);
  if (!entry) return;
  yield { path, entry };
  if (!entry.isDirectory()) return;
  for (const name of await readdir(path).catch(() => []))
    if (!IGNORED.has(name)) yield* walk(join(path, name));
}

const bytesOf = async (path: string, entry: Stats | null): Promise<Buffer | undefined> =>
  entry?.isFile() && entry.size <= LARGEST_FILE ? readFile(path).catch(() => undefined) : undefined;

/**
 * Remembers the content of a test folder, since agents' commands could change it. The returned function restores this
 * content, except for files above `LARGEST_FILE` bytes, and files that Vantre itself has changed meanwhile, for example
 * because the user saved or deleted them. It returns which files it has restored and removed.
 *
 * The user may also have written in another program meanwhile. So what gives way is kept, and they are told of tests.
 */
export async function keepFolder(folder: string, tellUser: TellUser) {
  const begun = performance.now();
  const root = await realpath(folder).catch(() => folder);
  const kept = new Map<string, { entry: Stats; bytes?: Buffer }>();
  for await (const { path, entry } of walk(root))
    kept.set(path, { entry, bytes: await bytesOf(path, entry) });

  async function putAside(path: string): Promise<void> {
    const entry = BY_HAND.test(path) ? await look(path) : null;
    const bytes = await bytesOf(path, entry);
    if (!entry || !bytes?.length) return;
    // Inside the folder, it would run as a test too.
    const place = join(dirname(root), basename(path));
    const kept = await keepVersion(place, bytes, entry.mtimeMs);
    if (TEST_SOURCE.test(path)) tellUser(hostText("testPutBack", kept), path, kept.path);
  }

  return async () => {
    const restored: string[] = [];
    const removed: string[] = [];
    for (const [path, { entry, bytes }] of kept) {
      if (!bytes && !entry.isDirectory()) continue;
      const now = await look(path);
      if (bytes ? (await bytesOf(path, now))?.equals(bytes) : now?.isDirectory()) continue;
      if (isWrittenSince(begun, path)) continue;
      await putAside(path);
      // The path may have become a link. Writing to it would then change the file to which the link leads.
      await rm(path, { recursive: true, force: true });
      if (!bytes) await mkdir(path, { recursive: true });
      else {
        await writeFile(path, bytes, { mode: entry.mode });
        restored.push(relative(root, path));
      }
    }
    // New files are removed. They could change what the tests do, for example if they contain settings for the test
    // runner.
    for await (const { path } of walk(root)) {
      if (kept.has(path) || isWrittenSince(begun, path)) continue;
      await putAside(path);
      await rm(path, { recursive: true, force: true });
      removed.push(relative(root, path));
    }
    return { restored, removed };
  };
}

/** Whether the path leads into the tests of a plan. */
export const isTest = (path: string): boolean => path.replaceAll("\\", "/").includes(`/${TEST_RUNS}`);

/** Moves the tests of a plan or of one of its tasks to the trash. Removes the folders above them that are then empty. */
export async function deleteTests(folder: string): Promise<void> {
  await moveToTrash(folder);
  try {
    let above = dirname(folder);
    for (; isTest(above); above = dirname(above)) await rmdir(above);
    await rmdir(above);
    await rmdir(dirname(above));
  } catch {
    // Something else is in this folder.
  }
}

export async function fingerprintFolder(folder: string): Promise<TestFiles> {
  const root = await realpath(folder).catch(() => folder);
  const prints = new Map<string, string>();
  for await (const { path, entry } of walk(root)) {
    if (entry.isDirectory()) continue;
    const content = entry.isSymbolicLink()
      ? await readlink(path).catch(() => "")
      : await bytesOf(path, entry);
    const hash = createHash("sha256").update(content ?? `${entry.size} ${entry.mtimeMs}`);
    prints.set(relative(root, path), hash.digest("hex"));
  }
  return Object.fromEntries(prints);
}

/** Stands in place of a fingerprint if the file may change or be deleted, since test runs write it. */
export const WRITTEN_BY_RUNS = "written by runs";

/** Lists which of the files in `before` have changed or are gone. New files don't count. */
export const changedFiles = (before: TestFiles, now: TestFiles): string[] =>
  Object.keys(before).filter((name) => before[name] !== WRITTEN_BY_RUNS && before[name] !== now[name]);
