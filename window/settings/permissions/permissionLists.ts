import { isAbsolutePath, isPathWithinDir, normalizeDirPath } from "../../core";

export const PERMISSION_SORT_MODES = ["alpha-asc", "alpha-desc", "date-asc", "date-desc"] as const;
export type PermissionSortMode = (typeof PERMISSION_SORT_MODES)[number];

/** By date means the order in which they were granted, which is how the host lists them. */
export function sortPermissionEntries(entries: readonly string[], mode: PermissionSortMode): string[] {
  const sorted = [...entries];
  if (mode.startsWith("alpha")) sorted.sort((a, b) => a.localeCompare(b));
  return mode.endsWith("desc") ? sorted.reverse() : sorted;
}

export type DirectoryGrant =
  | { problem: "notAbsolute" }
  | { problem: "covered"; by: string }
  | { directory: string; directories: string[] };

/** What granting a directory makes of the list: it stands for those below it. */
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
