import type { FileRename } from "../../../contract";
import { projectName, withSlashes } from "../../core";

const withoutTrailingSlashes = (path: string) => path.replace(/\/+$/, "");
const comparable = (path: string) =>
  withSlashes(path)
    .replace(/^[a-z]:/, (drive) => drive.toUpperCase())
    .replace(/\/$/, "");

/** The path relative to a root, with the given separator. A path outside the root is returned whole, with slashes. */
export function toRelativePath(path: string, root: string, separator: string): string {
  const [normalPath, normalRoot] = [comparable(path), comparable(root)];
  if (normalPath !== normalRoot && !normalPath.startsWith(`${normalRoot}/`)) return normalPath;
  return normalPath.slice(normalRoot.length).replace(/^\/+/, "").replaceAll("/", separator);
}

/** The path relative to the project, with slashes; unchanged if either is missing. */
export const toSlashRelativePath = (
  projectPath: string | null | undefined,
  path: string | null | undefined,
): string => (projectPath && path ? toRelativePath(path, projectPath, "/") : (path ?? ""));

/** The path as it's shown to the user, without the hidden folder for files that agents create. */
export const toShownPath = (...place: Parameters<typeof toSlashRelativePath>): string =>
  toSlashRelativePath(...place).replace(/^\.vantre\/artifacts\//, "");

/** The path relative to a root, with slashes; null if it's outside. */
export function relativePathWithin(
  path: string | null | undefined,
  root: string | null | undefined,
): string | null {
  const folder = withoutTrailingSlashes(withSlashes(root ?? ""));
  const target = withoutTrailingSlashes(withSlashes(path ?? ""));
  return root && target.startsWith(`${folder}/`) ? target.slice(folder.length + 1) : null;
}

/** Whether a path is inside a root. On Windows, upper and lower case are treated as equal. */
export function isPathInside(
  path: string | null | undefined,
  root: string | null | undefined,
  separator: string,
): boolean {
  if (!path?.trim() || !root?.trim()) return false;
  const form = (text: string) => {
    const slashed = withoutTrailingSlashes(withSlashes(text));
    return separator === "\\" ? slashed.toLowerCase() : slashed;
  };
  return form(path).startsWith(`${form(root)}/`);
}

/** Replaces the separators in the part of a path below the root. The root itself isn't changed. */
export function rebasePathSeparators(path: string, root: string, separator: string): string {
  if (!isPathInside(path, root, separator)) return path;
  const ownRoot = root.replace(/[\\/]+$/, "");
  return ownRoot + withSlashes(path).slice(ownRoot.length).replaceAll("/", separator);
}

/** Where a path leads after a rename of its file or of a folder above it. Other paths stay the same. */
export function renamedPath(path: string, oldPath: string, newPath: string): string {
  const rest = path.slice(oldPath.length);
  return path.startsWith(oldPath) && /^(?:$|[/\\])/.test(rest) ? newPath + rest : path;
}

/**
 * The path that a file would have if its project's folder had never been renamed. What is stored under this path is still
 * found after the folder was renamed.
 */
export const lastingPath = (projectPath: string, path: string): string =>
  renamedPath(path, projectPath, projectName(projectPath));

/** Returns where a file is that was at `path` before these renames. */
export const presentPath = (path: string, renames: readonly FileRename[]): string =>
  renames.reduce((now, { oldPath, newPath, isExchange }) => {
    const moved = renamedPath(now, oldPath, newPath);
    return moved === now && isExchange ? renamedPath(now, newPath, oldPath) : moved;
  }, path);

/** The last part of a path, with either separator. */
export function pathBaseName(path: string): string {
  const trimmed = path.replace(/[\\/]+$/, "");
  return trimmed.split(/[\\/]/).at(-1) || trimmed;
}
