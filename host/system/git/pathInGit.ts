import { relative, sep } from "node:path";

/**
 * Returns a file's path in the repository as git writes it. On macOS, git stores an accented letter as one character,
 * even if the name on the disk has two.
 */
export function pathInGit(root: string, path: string): string {
  const name = relative(root, path).replaceAll(sep, "/");
  return process.platform === "darwin" ? name.normalize() : name;
}
