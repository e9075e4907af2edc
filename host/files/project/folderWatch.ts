import { watch } from "node:fs";
import { basename, dirname, join } from "node:path";

/**
 * Called when something has changed in `folder`. `name` is the changed file or folder in it. If `name` is null,
 * anything in `folder` may have changed. If `folder` is null, anything in the project may have changed.
 */
export type OnFolderEvent = (folder: string | null, name: string | null) => void;

export interface FolderWatch {
  /** Returns a function that ends the watch, or null if the system can't watch more folders. */
  add(folder: string): (() => void) | null;
}

/** On Linux, a watch only covers a single folder. On other systems, one watch of `root` covers all folders in it. */
export const createFolderWatch = (root: string, onEvent: OnFolderEvent): FolderWatch => ({
  add: (folder) => {
    if (process.platform === "linux") return start(folder, false, (name) => onEvent(folder, name));
    if (folder !== root) return () => {};
    return start(root, true, (path) => {
      // Windows gives no names if very many files change at once.
      if (path === null) return onEvent(null, null);
      const changed = join(root, path);
      onEvent(dirname(changed), basename(changed));
    });
  },
});

function start(folder: string, recursive: boolean, onName: (name: string | null) => void) {
  try {
    const watcher = watch(folder, { recursive }, (_kind, name) => onName(name));
    // The folder was deleted. The watch of its parent folder reports that.
    watcher.on("error", () => watcher.close());
    return () => watcher.close();
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    return code === "ENOSPC" || code === "EMFILE" ? null : () => {};
  }
}
