/** The path without a slash at its end, unless it's the root of a disk, which needs it. */
const withoutLastSlash = (path: string) => path.replace(/(?<=[^/:])\/+$/, "");

/**
 * The key under which a project's stores are kept, however its path was written. Paths with drive letters
 * and network paths don't tell letter case apart.
 */
export function normalizeProjectPath(path: string): string {
  const slashed = path.replaceAll("\\", "/");
  const isNetworkPath = slashed.startsWith("//");
  const plain = withoutLastSlash(slashed.replace(/\/+/g, "/"));
  const key = isNetworkPath ? `/${plain}` : plain;
  return isNetworkPath || /^[a-z]:(\/|$)/i.test(key) ? key.toLowerCase() : key;
}

export const isSameProjectPath = (a: string | null | undefined, b: string | null | undefined): boolean =>
  Boolean(a && b) && normalizeProjectPath(a as string) === normalizeProjectPath(b as string);

/** The form in which the host's chat lists get the path. */
export const toStoragePath = (path: string): string => withoutLastSlash(path.replaceAll("\\", "/"));
