import { watch } from "node:fs";
import { dirname, join, sep } from "node:path";

/** Called with a folder and the name that changed in it; without a name, anything in it may have changed. */
export type OnFolderEvent = (folder: string, name: string | null, kind: "rename" | "change") => void;

export interface FolderWatch {
  /** Answers what ends the watch; null when the system watches no more folders. */
  add(folder: string): (() => void) | null;
}

/** Linux watches single folders, each by itself. Elsewhere one watch covers everything below the root. */
export const createFolderWatch = (root: string, onEvent: OnFolderEvent): FolderWatch =>
  process.platform === "linux" ? watchEachFolder(onEvent) : watchWholeTree(root, onEvent);

function watchEachFolder(onEvent: OnFolderEvent): FolderWatch {
  return {
    add: (folder) => {
      try {
        const watcher = watch(folder, (kind, name) => onEvent(folder, name, kind));
        // A folder that goes away is reported by the one that holds it.
        watcher.on("error", () => watcher.close());
        return () => watcher.close();
      } catch (error) {
        const { code } = error as NodeJS.ErrnoException;
        return code === "ENOSPC" || code === "EMFILE" ? null : () => {};
      }
    },
  };
}

function watchWholeTree(root: string, onEvent: OnFolderEvent): FolderWatch {
  const watcher = watch(root, { recursive: true }, (kind, path) => {
    const changed = path === null ? null : join(root, path);
    if (changed === null) onEvent(root, null, kind);
    else onEvent(dirname(changed), changed.slice(changed.lastIndexOf(sep) + 1), kind);
  });
  return { add: (folder) => (folder === root ? () => watcher.close() : () => {}) };
}
