/** The form in which two paths of folders can be compared. */
export const normalizeDirPath = (path: string): string => {
  const slashed = path.trim().replaceAll("\\", "/");
  return slashed.replace(/\/+$/, "") || slashed.slice(0, 1);
};

/** Whether the path is the directory or lies below it. */
export function isPathWithinDir(path: string, directory: string): boolean {
  const inner = normalizeDirPath(path);
  const outer = normalizeDirPath(directory);
  return inner === outer || inner.startsWith(outer === "/" ? outer : `${outer}/`);
}
