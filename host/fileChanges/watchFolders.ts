import { type FSWatcher, watch } from "node:fs";

/**
 * Calls `onChange` when something changes in the folders that `watch` was last given. Several changes in quick
 * succession cause only one call.
 */
export function createFolderSetWatcher(onChange: () => void): {
  watch(folders: Iterable<string>): void;
  close(): void;
} {
  const SETTLE_MS = 100;
  const watchers = new Map<string, FSWatcher>();
  let timer: NodeJS.Timeout | undefined;
  const changed = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      onChange();
    }, SETTLE_MS);
  };
  const drop = (folder: string) => {
    watchers.get(folder)?.close();
    watchers.delete(folder);
  };

  const watchThese = (folders: Iterable<string>) => {
    const wanted = new Set(folders);
    for (const folder of watchers.keys()) if (!wanted.has(folder)) drop(folder);
    for (const folder of wanted) {
      if (watchers.has(folder)) continue;
      try {
        const watcher = watch(folder, { persistent: false }, changed);
        watcher.on("error", () => drop(folder));
        watchers.set(folder, watcher);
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
