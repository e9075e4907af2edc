/** Makes paths of folders comparable. */
export const normalizeDirPath = (path: string): string => {
  const slashed = path.trim().replaceAll("\\", "/");
  return slashed.replace(/\/+$/, "") || slashed.slice(0, 1);
};

/** Whether the path is the directory itself or inside it. */
export function isPathWithinDir(path: string, directory: string): boolean {
  const inner = normalizeDirPath(path);
  const outer = normalizeDirPath(directory);
  return inner === outer || inner.startsWith(outer === "/" ? outer : `${outer}/`);
}
