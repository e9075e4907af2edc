import { lstat, readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { inPortions } from "../async/inPortions";
import { identityOf } from "../disk/identityOf";
import type { FileChanges } from "../fileChanges/fileChanges";
import { answers } from "../storage/answers";
import { createPathWatch } from "../storage/watchPaths";
import type { Threads } from "../threads/threads";
import { createPageWatches } from "../windows/pageWatches";
import type { Windows } from "../windows/windows";
import type { ProjectFolders } from "./project/projectFolders";
import { fileTasks } from "./threadTasks";

const readIdentity = (path: string): Promise<string | undefined> =>
  lstat(path, { bigint: true }).then(identityOf, () => undefined);

interface Services {
  windows: Windows;
  folders: Pick<ProjectFolders, "onChanges" | "tellsOf" | "current">;
  /** `root` holds the folders of the studio's projects */
  studio: { root: string };
  fileChanges: Pick<FileChanges, "followOthersRename">;
  threads: Threads;
}

/**
 * Tells pages when a file that they show changes, and when another program renames it or moves it to another folder of the
 * project or the studio. The reviews then follow the file too, so that the user can still revert what a chat has changed in
 * it.
 */
export function watchOpenFiles({ windows, folders, studio, fileChanges, threads }: Services) {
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
    /** Returns where the file is now that was at `path`. */
    const findPlace = async (sought: string): Promise<string | undefined> => {
      const folder = dirname(path);
      const names = await readdir(folder).catch(() => []);
      const near = names.map((name) => join(folder, name));
      const found = near[(await inPortions(near, readIdentity)).indexOf(sought)];
      const project = folders.current(page);
      // If the project's own folder was renamed, the page opens it anew.
      if (found || !project || !(await readIdentity(project))) return found;
      return threads.run(fileTasks.findFile, sought, [project, studio.root]).catch(() => undefined);
    };
    /** Looks whether the file was renamed. */
    const look = async (): Promise<void> => {
      const present = await readIdentity(path);
      const sought = identity;
      // Many programs save by putting a new file in the old one's place. A deleted file is sought only once.
      identity = present;
      if (present || !sought) return;
      const newPath = await findPlace(sought);
      if (!newPath || !looks.has(look) || (await readIdentity(path))) return;
      fileChanges.followOthersRename(path, newPath).catch(() => {});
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
