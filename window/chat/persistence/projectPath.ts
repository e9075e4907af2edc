/** Removes the slash at a path's end, except for the root of a disk, which needs it. */
const withoutLastSlash = (path: string) => path.replace(/(?<=[^/:])\/+$/, "");

/**
 * The key of a project's stores, which is the same for each way of writing the path. Letter case is ignored for paths
 * with drive letters and for network paths.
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

/** The form of a project's path that the host uses for its lists of chats. */
export const toStoragePath = (path: string): string => withoutLastSlash(path.replaceAll("\\", "/"));
