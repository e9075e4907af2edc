import { useEffect, useMemo } from "react";
import { create } from "zustand";
import { withSlashes } from "../../core";
import { extensionOrNull, fileSystemService } from "../../files";

/** The folder where agents put the files they make for the user. The project's tree doesn't show it. */
const folderOf = (root: string) => `${withSlashes(root)}/.vantre/artifacts/`;

/** Returns the name of a file in that folder, or nothing for other paths. */
export const madeName = (path: string): string | undefined =>
  /(?:^|\/)\.vantre\/artifacts\/(?:.*\/)?([^/]+)$/.exec(path)?.[1];

const useMadeFiles = create<{ folder: string; names: ReadonlySet<string> }>(() => ({
  folder: "",
  names: new Set(),
}));

/** The folder is read only after this pause, so that one read serves all names that are drawn together. */
const GATHER_MS = 50;
let timer: ReturnType<typeof setTimeout> | undefined;

function lookInto(folder: string): void {
  clearTimeout(timer);
  const own = setTimeout(async () => {
    const entries = await fileSystemService.readDirectory(folder.slice(0, -1)).catch(() => []);
    // A later read may have ended already, for example that of another project.
    if (timer === own) useMadeFiles.setState({ folder, names: new Set(entries.map(({ name }) => name)) });
  }, GATHER_MS);
  timer = own;
}

const NONE: readonly string[] = [];

/** Finds a file that an agent made, by its name or its path. The result is empty if there is none. */
export function useMadeFile(root: string | null, paths: readonly string[]): readonly string[] {
  const folder = root ? folderOf(root) : "";
  const path = paths.at(-1) ?? "";
  const name = path.startsWith(folder)
    ? path.slice(folder.length)
    : path.slice(folder.length - ".vantre/artifacts/".length);
  const isLookedFor = folder !== "" && extensionOrNull(path) !== null;
  useEffect(() => {
    if (isLookedFor) lookInto(folder);
  }, [isLookedFor, folder]);
  const isThere = useMadeFiles(
    (made) => isLookedFor && made.folder === folder && made.names.has(name.split("/")[0]),
  );
  return useMemo(() => (isThere ? [folder + name] : NONE), [isThere, folder, name]);
}
