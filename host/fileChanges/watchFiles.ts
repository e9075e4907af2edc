import { unwatchFile, watch, watchFile } from "node:fs";
import { dirname } from "node:path";

const SETTLE_MS = 100;
const LOOK_MS = 1000;

/**
 * Calls `onChange` when one of the files that `watch` was last given changes, or something else in their folders.
 * Several changes in quick succession cause only one call.
 */
export function createFilesWatcher(onChange: () => void): {
  watch(files: Iterable<string>): void;
  close(): void;
} {
  const ends = new Map<string, () => void>();
  let timer: NodeJS.Timeout | undefined;
  const changed = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      onChange();
    }, SETTLE_MS);
  };
  const drop = (path: string) => {
    ends.get(path)?.();
    ends.delete(path);
  };

  function start(path: string): () => void {
    if (process.platform === "win32") {
      watchFile(path, { persistent: false, interval: LOOK_MS }, changed);
      return () => unwatchFile(path, changed);
    }
    const watcher = watch(path, { persistent: false }, changed);
    watcher.on("error", () => drop(path));
    return () => watcher.close();
  }

  const watchThese = (files: Iterable<string>) => {
    // Windows lets nobody rename a folder while one inside it is watched. So there, each file is looked at regularly.
    const wanted = new Set(process.platform === "win32" ? files : [...files].map(dirname));
    for (const path of ends.keys()) if (!wanted.has(path)) drop(path);
    for (const path of wanted) {
      if (ends.has(path)) continue;
      try {
        ends.set(path, start(path));
      } catch {
        // The folder is gone, so there is nothing to watch.
      }
    }
  };
  return {
    watch: watchThese,
    close: () => {
      clearTimeout(timer);
      watchThese([]);
    },
  };
}
