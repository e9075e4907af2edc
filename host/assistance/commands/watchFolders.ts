import { type FSWatcher, watch } from "node:fs";

const QUIET_MS = 300;

/**
 * Tells when something changes in the folders that were named last. Folders that don't exist can't be
 * watched; they are tried again whenever the list is given anew.
 */
export function createFolderWatch(changed: () => void): (folders: string[]) => void {
  const watchers = new Map<string, FSWatcher>();
  let timer: NodeJS.Timeout | undefined;
  const soon = () => {
    clearTimeout(timer);
    timer = setTimeout(changed, QUIET_MS).unref();
  };
  const stop = (folder: string) => {
    watchers.get(folder)?.close();
    watchers.delete(folder);
  };
  return (folders) => {
    for (const folder of watchers.keys()) if (!folders.includes(folder)) stop(folder);
    for (const folder of folders) {
      if (watchers.has(folder)) continue;
      try {
        const watcher = watch(folder, { recursive: true, persistent: false }, soon);
        watcher.on("error", () => stop(folder));
        watchers.set(folder, watcher);
      } catch {}
    }
  };
}
