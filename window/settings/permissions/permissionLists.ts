import { isAbsolutePath, isPathWithinDir, normalizeDirPath } from "../../core";

export const PERMISSION_SORT_MODES = ["alpha-asc", "alpha-desc", "date-asc", "date-desc"] as const;
export type PermissionSortMode = (typeof PERMISSION_SORT_MODES)[number];

/** Sorting by date keeps the host's order, which is the order in which the permissions were granted. */
export function sortPermissionEntries(entries: readonly string[], mode: PermissionSortMode): string[] {
  const sorted = [...entries];
  if (mode.startsWith("alpha")) sorted.sort((a, b) => a.localeCompare(b));
  return mode.endsWith("desc") ? sorted.reverse() : sorted;
}

export type DirectoryGrant =
  | { problem: "notAbsolute" }
  | { problem: "covered"; by: string }
  | { directory: string; directories: string[] };

/** Adds a directory to the list. It replaces the directories below it, because it includes them. */
export function addDirectory(typed: string, directories: readonly string[]): DirectoryGrant {
  const path = typed.trim();
  if (!isAbsolutePath(path) && !path.startsWith("~")) return { problem: "notAbsolute" };
  const directory = normalizeDirPath(path);
  const covering = directories.find((existing) => isPathWithinDir(directory, existing));
  if (covering !== undefined) return { problem: "covered", by: normalizeDirPath(covering) };
  return {
    directory,
    directories: [...directories.filter((existing) => !isPathWithinDir(existing, directory)), directory],
  };
}
