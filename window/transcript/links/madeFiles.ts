import { useEffect, useMemo } from "react";
import { create } from "zustand";
import { withSlashes } from "../../core";
import { extensionOrNull, fileSystemService } from "../../files";

/** Where agents put what they make for the user. The project's tree leaves it out. */
const folderOf = (root: string) => `${withSlashes(root)}/.vantre/artifacts/`;

const useMadeFiles = create<{ folder: string; names: ReadonlySet<string> }>(() => ({
  folder: "",
  names: new Set(),
}));

/** How long names are gathered, so that many that come into view together are looked up at once. */
const GATHER_MS = 50;
let timer: ReturnType<typeof setTimeout> | undefined;

function lookInto(folder: string): void {
  clearTimeout(timer);
  timer = setTimeout(async () => {
    const entries = await fileSystemService.readDirectory(folder.slice(0, -1)).catch(() => []);
    useMadeFiles.setState({ folder, names: new Set(entries.map(({ name }) => name)) });
  }, GATHER_MS);
}

const NONE: readonly string[] = [];

/** The file among those that agents made which one of these paths means, by its name alone or by its place. */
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
