import { type Stats, unwatchFile, watch, watchFile } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

/** After this many new watches, the event loop gets a turn, since hundreds at once would block the host. */
const AT_ONCE = 64;
const LOOK_MS = 1000;

export interface PathWatch {
  /** Watches only these files and folders from now on. To miss no change, read them after the promise has resolved. */
  set(paths: string[]): Promise<void>;
}

interface Options {
  /** how many levels of subfolders are watched too; linked folders are followed. Without it, the paths must be files. */
  depth?: number;
  quietMs?: number;
}

/** Watches a few files or small folders, and calls `changed` soon after one of them changes, appears or disappears. */
export function createPathWatch(changed: () => void, { depth = 0, quietMs = 200 }: Options = {}): PathWatch {
  let paths: string[] = [];
  let watchers: { close(): void }[] = [];
  let laying = Promise.resolve();
  let timer: NodeJS.Timeout | undefined;

  const soon = () => {
    clearTimeout(timer);
    // The watches are renewed first, so that a new folder is watched before `changed` reads it.
    timer = setTimeout(() => lay().then(() => paths.length > 0 && changed()), quietMs).unref();
  };

  const compare = (now: Stats, before: Stats) => now.mtimeMs !== before.mtimeMs && soon();

  function open(folder: string, counts: (name: string) => boolean): boolean {
    try {
      const watcher = watch(folder, { persistent: false }, (_, name) => (!name || counts(name)) && soon());
      watchers.push(watcher.on("error", () => watcher.close()));
      return true;
    } catch {
      return false;
    }
  }

  /** Watches the nearest existing folder above `path`, to notice when `path` appears or disappears. */
  function watchWayTo(path: string) {
    const parent = dirname(path);
    if (parent === path) return;
    // If `parent` itself is removed, the event names `parent`.
    const counts = (name: string) => name === basename(path) || name === basename(parent);
    if (open(parent, counts)) return;
    watchWayTo(parent);
    // `parent` may have appeared just before the folder above it was watched. So `parent` is tried once more.
    open(parent, counts);
  }

  async function watchInside(path: string, levels: number) {
    if (!open(path, () => true) || levels === 0) return;
    for (const entry of await readdir(path, { withFileTypes: true }).catch(() => [])) {
      if (entry.isDirectory() || entry.isSymbolicLink())
        await watchInside(join(path, entry.name), levels - 1);
      if (watchers.length % AT_ONCE === 0) await new Promise(setImmediate);
    }
  }

  // If a watched folder is renamed, the watch stays with it. A new folder at the old path wouldn't be watched. So each
  // change renews all watches.
  function lay() {
    laying = laying.then(async () => {
      const old = watchers;
      watchers = [];
      for (const [index, path] of paths.entries()) {
        if (index % AT_ONCE === AT_ONCE - 1) await new Promise(setImmediate);
        // Windows lets nobody move or delete a folder while one inside it is watched. So there, files are looked at
        // regularly.
        if (process.platform === "win32" && depth === 0) {
          watchFile(path, { persistent: false, interval: LOOK_MS }, compare);
          watchers.push({ close: () => unwatchFile(path, compare) });
          continue;
        }
        watchWayTo(path);
        await watchInside(path, depth);
      }
      for (const watcher of old) watcher.close();
    });
    return laying;
  }

  return {
    set(next) {
      const wanted = [...new Set(next)].sort();
      if (wanted.join("\0") === paths.join("\0")) return laying;
      paths = wanted;
      return lay();
    },
  };
}
