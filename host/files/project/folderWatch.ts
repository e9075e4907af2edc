import { watch } from "node:fs";
import { basename, dirname, join } from "node:path";

/**
 * Called with a folder and the name that changed in it. Without a name, anything in it may have changed; without a
 * folder, anything anywhere.
 */
export type OnFolderEvent = (folder: string | null, name: string | null) => void;

export interface FolderWatch {
  /** Answers the function that ends the watch; null when the system can't watch any more folders. */
  add(folder: string): (() => void) | null;
}

/** Linux watches single folders, each by itself. Elsewhere the watch of the root covers everything below it. */
export const createFolderWatch = (root: string, onEvent: OnFolderEvent): FolderWatch => ({
  add: (folder) => {
    if (process.platform === "linux") return start(folder, false, (name) => onEvent(folder, name));
    if (folder !== root) return () => {};
    return start(root, true, (path) => {
      // Windows tells no names when very much changes at once.
      if (path === null) return onEvent(null, null);
      const changed = join(root, path);
      onEvent(dirname(changed), basename(changed));
    });
  },
});

function start(folder: string, recursive: boolean, onName: (name: string | null) => void) {
  try {
    const watcher = watch(folder, { recursive }, (_kind, name) => onName(name));
    // The folder is gone then, which the watch of its parent reports.
    watcher.on("error", () => watcher.close());
    return () => watcher.close();
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    return code === "ENOSPC" || code === "EMFILE" ? null : () => {};
  }
}
