import { withSlashes } from "../../core";

const withoutTrailingSlashes = (path: string) => path.replace(/\/+$/, "");
const comparable = (path: string) =>
  withSlashes(path)
    .replace(/^[a-z]:/, (drive) => drive.toUpperCase())
    .replace(/\/$/, "");

/** The path below a root, written with the given separator; a path outside comes back whole, with slashes. */
export function toRelativePath(path: string, root: string, separator: string): string {
  const [normalPath, normalRoot] = [comparable(path), comparable(root)];
  if (normalPath !== normalRoot && !normalPath.startsWith(`${normalRoot}/`)) return normalPath;
  return normalPath.slice(normalRoot.length).replace(/^\/+/, "").replaceAll("/", separator);
}

/** The path relative to the project, with slashes; unchanged when either is missing. */
export const toSlashRelativePath = (
  projectPath: string | null | undefined,
  path: string | null | undefined,
): string => (projectPath && path ? toRelativePath(path, projectPath, "/") : (path ?? ""));

/** The path as the user reads it: without the hidden folder in which agents put what they make. */
export const toShownPath = (...place: Parameters<typeof toSlashRelativePath>): string =>
  toSlashRelativePath(...place).replace(/^\.vantre\/artifacts\//, "");

/** The path below a root with slashes, or null when it doesn't lie there. */
export function relativePathWithin(
  path: string | null | undefined,
  root: string | null | undefined,
): string | null {
  const folder = withoutTrailingSlashes(withSlashes(root ?? ""));
  const target = withoutTrailingSlashes(withSlashes(path ?? ""));
  return root && target.startsWith(`${folder}/`) ? target.slice(folder.length + 1) : null;
}

/** Whether a path lies strictly below a root. Where paths have backslashes, letter case doesn't count. */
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

/** Writes the part of a path below the root with the given separator; the root keeps its own form. */
export function rebasePathSeparators(path: string, root: string, separator: string): string {
  if (!isPathInside(path, root, separator)) return path;
  const ownRoot = root.replace(/[\\/]+$/, "");
  return ownRoot + withSlashes(path).slice(ownRoot.length).replaceAll("/", separator);
}

/** The last segment, at either separator. */
export function pathBaseName(path: string): string {
  const trimmed = path.replace(/[\\/]+$/, "");
  return trimmed.split(/[\\/]/).at(-1) || trimmed;
}
