import { lstat, readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { inPortions } from "../async/inPortions";
import type { FileChanges } from "../fileChanges/fileChanges";
import { answers } from "../storage/answers";
import { createPathWatch } from "../storage/watchPaths";
import { createPageWatches } from "../windows/pageWatches";
import type { Windows } from "../windows/windows";
import type { ProjectFolders } from "./project/projectFolders";

/** Stays the same when a file is renamed. The system reuses inode numbers, so the time of creation is added. */
async function identityOf(path: string): Promise<string | undefined> {
  const found = await lstat(path, { bigint: true }).catch(() => undefined);
  return found && `${found.dev} ${found.ino} ${found.birthtimeNs}`;
}

/**
 * Tells pages when a file that they show changes, and when another program renames it. The reviews then follow the file
 * too, so that the user can still revert what a chat has changed in it.
 */
export function watchOpenFiles(
  windows: Windows,
  folders: Pick<ProjectFolders, "onChanges" | "tellsOf">,
  fileChanges: Pick<FileChanges, "followOthersRename">,
) {
  /** The paths of the open files. Each key is a function that looks where its file is now. */
  const looks = new Map<(added: string[]) => Promise<void>, string>();

  folders.onChanges((_project, changes) => {
    if (!changes) return;
    const changed = new Set(changes.map(({ path }) => path));
    const isChanged = (path: string): boolean =>
      changed.has(path) || (dirname(path) !== path && isChanged(dirname(path)));
    const added = changes.flatMap(({ type, path }) => (type === "addFile" ? path : []));
    for (const [look, path] of looks) if (isChanged(path)) void look(added);
  });

  return createPageWatches(windows, (page, path) => {
    let identity: string | undefined;
    /** Tells the page if the file was renamed. `added` are new files anywhere in the project. */
    const look = async (added: string[]): Promise<void> => {
      const present = await identityOf(path);
      // Many programs save by putting a new file in the old one's place.
      if (present) identity = present;
      if (present || !identity) return;
      const names = await readdir(dirname(path)).catch(() => []);
      const places = [...names.map((name) => join(dirname(path), name)), ...added];
      const newPath = places[(await inPortions(places, identityOf)).indexOf(identity)];
      if (!newPath || !looks.has(look)) return;
      windows.send(page, "fcs:renamed", { oldPath: path, newPath });
      fileChanges.followOthersRename(path, newPath).catch(() => {});
    };
    const tell = async () => {
      await look([]);
      windows.send(page, "file-change", { type: "change", path });
    };
    const watch = createPathWatch(() => void tell());
    const start = async () => {
      // The files in the tree of the page's project are watched with the tree already.
      const isInTree = await folders.tellsOf(page, path).catch(() => false);
      if (!isInTree && !(await answers(dirname(path)))) return;
      await look([]);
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
