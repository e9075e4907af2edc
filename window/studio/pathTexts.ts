const HOME_FOLDERS = [/^\/Users\/[^/]+/, /^\/home\/[^/]+/, /^[A-Za-z]:[\\/]Users[\\/][^\\/]+/];

/** The path with "~" in place of the user's home folder. */
export function shortenHomePath(path: string): string {
  const home = HOME_FOLDERS.find((pattern) => pattern.test(path));
  return home ? path.replace(home, "~") : path;
}

export const pathFolderName = (path: string): string =>
  path.split(/[\\/]/).findLast((segment) => segment !== "") ?? path;

/** How long ago it was: "5m", "3h", "2d". */
export function formatAgeShort(time: number | undefined, now: number): string {
  if (!time) return "";
  const minutes = Math.max(1, Math.round((now - time) / 60_000));
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours}h` : `${Math.round(hours / 24)}d`;
}
