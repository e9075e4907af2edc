import { readlink, realpath } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, sep } from "node:path";

/** How many symbolic links are followed in one path. No system follows more, so a longer chain leads nowhere. */
const MOST_LINKS = 64;

export const isInside = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

/** Whether a path stays in a folder when all links are followed. A cloned project's links can lead anywhere. */
export const staysInside = (path: string, folder: string): Promise<boolean> =>
  Promise.all([followLinks(path), followLinks(folder)]).then(
    ([place, root]) => isInside(place, root),
    () => false,
  );

/** Returns the real path, even of a file that doesn't exist yet. */
export const followLinks = (path: string): Promise<string> => follow(path, 0);

const follow = (path: string, links: number): Promise<string> =>
  realpath(path).catch(() => followMissing(path, links));

/** For a file that doesn't exist: finds its folder's real path, or where the link with this path leads. */
async function followMissing(path: string, links: number): Promise<string> {
  const above = dirname(path);
  if (above === path || links === MOST_LINKS) return path;
  const [folder, target] = await Promise.all([follow(above, links), targetOf(path)]);
  if (target === null) return join(folder, basename(path));
  return follow(isAbsolute(target) ? target : folder + sep + target, links + 1);
}

async function targetOf(path: string): Promise<string | null> {
  const target = await readlink(path).catch(({ code }: NodeJS.ErrnoException) =>
    code === "ENAMETOOLONG" ? undefined : null,
  );
  // The system can follow some links that Node can't read: the path is too long, or the target isn't UTF-8.
  if (target === undefined || target?.includes("\uFFFD"))
    throw new Error("It can't be told where this path leads.");
  return target;
}
