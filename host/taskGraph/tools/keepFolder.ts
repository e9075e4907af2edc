import type { Stats } from "node:fs";
import { lstat, mkdir, readdir, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";

/** What running the tests makes; it changes with every run. */
const CACHES = new Set(["node_modules", "__pycache__", ".pytest_cache", "target"]);
const LARGEST_FILE = 8 * 1024 * 1024;

/** Remembers a folder's files. The answer puts back those that were changed or deleted since, and names them. */
export async function keepFolder(path: string): Promise<() => Promise<string[]>> {
  const root = await realpath(path).catch(() => path);
  const look = (path: string): Promise<Stats | null> => lstat(path).catch(() => null);
  /** folders stand before what they hold */
  const kept: { path: string; mode: number; bytes?: Buffer }[] = [];

  async function keep(path: string): Promise<void> {
    const entry = await look(path);
    if (entry?.isFile() && entry.size <= LARGEST_FILE)
      kept.push({ path, mode: entry.mode, bytes: await readFile(path) });
    if (!entry?.isDirectory()) return;
    kept.push({ path, mode: entry.mode });
    for (const name of await readdir(path)) if (!CACHES.has(name)) await keep(join(path, name));
  }
  await keep(root);

  return async () => {
    const restored: string[] = [];
    for (const { path, mode, bytes } of kept) {
      const entry = await look(path);
      const isIntact = bytes
        ? entry?.isFile() &&
          entry.size === bytes.length &&
          bytes.equals(await readFile(path).catch(() => Buffer.of()))
        : entry?.isDirectory();
      if (isIntact) continue;
      // A link that stands there now must not be written through.
      await rm(path, { recursive: true, force: true });
      if (!bytes) await mkdir(path, { recursive: true });
      else {
        await writeFile(path, bytes, { mode });
        restored.push(relative(root, path));
      }
    }
    return restored;
  };
}
