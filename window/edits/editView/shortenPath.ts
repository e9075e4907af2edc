/** Shortens a path's folders until the path has about the given length. The file name is never shortened. */
export function shortenPath(path: string, length: number): string {
  if (length >= path.length) return path;
  const toRemove = Math.max(3, path.length - Math.floor(length));
  const plain = path.replace(/\/$/, "");
  const slash = plain.lastIndexOf("/");
  if (slash < 0) return path;
  const folders = plain.slice(0, Math.max(0, slash - toRemove - 1));
  return `${folders}...${plain.slice(slash)}`;
}
