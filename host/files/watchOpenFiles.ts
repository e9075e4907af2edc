import { dirname } from "node:path";
import { readIdentity } from "../disk/identityOf";
import type { FileChanges } from "../fileChanges/fileChanges";
import { answers } from "../storage/answers";
import { createPathWatch } from "../storage/watchPaths";
import { createPageWatches } from "../windows/pageWatches";
import type { Windows } from "../windows/windows";
import type { ProjectFolders } from "./project/projectFolders";

interface Services {
  windows: Windows;
  folders: Pick<ProjectFolders, "onChanges" | "tellsOf">;
  fileChanges: Pick<FileChanges, "followOthersRename" | "findAgain">;
}

/**
 * Tells pages when a file that they show changes, and when another program renames it or moves it to another folder of the
 * project or the studio. The reviews then follow the file too, so that the user can still revert what a chat has changed in
 * it.
 */
export function watchOpenFiles({ windows, folders, fileChanges }: Services) {
  /** The paths of the open files. Each key is a function that looks where its file is now. */
  const looks = new Map<() => Promise<void>, string>();

  folders.onChanges((_project, changes) => {
    if (!changes) return;
    const changed = new Set(changes.map(({ path }) => path));
    const isChanged = (path: string): boolean =>
      changed.has(path) || (dirname(path) !== path && isChanged(dirname(path)));
    for (const [look, path] of looks) if (isChanged(path)) void look();
  });

  return createPageWatches(windows, (page, path) => {
    let identity: string | undefined;
    /** Looks whether the file was renamed. */
    const look = async (): Promise<void> => {
      const present = await readIdentity(path);
      const sought = identity;
      // Many programs save by putting a new file in the old one's place. A deleted file is sought only once.
      identity = present;
      if (present || !sought) return;
      const [found] = await fileChanges.findAgain([{ path, identity: sought }]);
      if (found && looks.has(look)) fileChanges.followOthersRename(found.from, found.to).catch(() => {});
    };
    const tell = async () => {
      await look();
      windows.send(page, "file-change", { type: "change", path });
    };
    const watch = createPathWatch(() => void tell());
    const start = async () => {
      // The files in the tree of the page's project are watched with the tree already.
      const isInTree = await folders.tellsOf(page, path).catch(() => false);
      if (!isInTree && !(await answers(dirname(path)))) return;
      await look();
      if (isInTree || !looks.has(look)) return;
      await watch.set([path]);
      // The page may have read the file before it was watched.
      await tell();
    };
    looks.set(look, path);
    void start();
    return () => {
      looks.delete(look);
      void watch.set([]);
    };
  });
}
