export const PERMISSION_SORT_MODES = ["alpha-asc", "alpha-desc", "date-asc", "date-desc"] as const;
export type PermissionSortMode = (typeof PERMISSION_SORT_MODES)[number];

/** By date means the order in which they were granted, which is how the host lists them. */
export function sortPermissionEntries(entries: readonly string[], mode: PermissionSortMode): string[] {
  const sorted = [...entries];
  if (mode.startsWith("alpha")) sorted.sort((a, b) => a.localeCompare(b));
  return mode.endsWith("desc") ? sorted.reverse() : sorted;
}

export const normalizeDirectoryPath = (path: string): string => {
  const slashed = path.trim().replaceAll("\\", "/");
  return slashed.replace(/\/+$/, "") || slashed.slice(0, 1);
};

/** Whether the path is the directory or lies below it. */
export function isDirectoryCovered(path: string, directory: string): boolean {
  const inner = normalizeDirectoryPath(path);
  const outer = normalizeDirectoryPath(directory);
  return inner === outer || inner.startsWith(outer === "/" ? outer : `${outer}/`);
}

export type DirectoryGrant =
  | { problem: "notAbsolute" }
  | { problem: "covered"; by: string }
  | { directory: string; directories: string[] };

/** What granting a directory makes of the list: it stands for those below it. */
export function addDirectory(typed: string, directories: readonly string[]): DirectoryGrant {
  const path = typed.trim();
  if (!/^[/~]/.test(path)) return { problem: "notAbsolute" };
  const directory = normalizeDirectoryPath(path);
  const covering = directories.find((existing) => isDirectoryCovered(directory, existing));
  if (covering !== undefined) return { problem: "covered", by: normalizeDirectoryPath(covering) };
  return {
    directory,
    directories: [...directories.filter((existing) => !isDirectoryCovered(existing, directory)), directory],
  };
}
