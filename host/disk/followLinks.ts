import { readlink, realpath } from "node:fs/promises";
import { isAbsolute, join, parse, sep } from "node:path";

import { writtenPath } from "./writtenPath";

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
export const followLinks = (path: string): Promise<string> =>
  realpath(path).catch(async () => writtenPath("", await walk(path)));

/** Follows a path name by name, as the system does: ".." after a link is the folder above the link's target. */
async function walk(path: string): Promise<string> {
  let place = "";
  const names: string[] = [];
  const goOnWith = (way: string) => {
    const { root } = parse(way);
    if (isAbsolute(way)) place = root;
    names.unshift(...way.slice(root.length).split(sep));
  };
  goOnWith(path);
  for (let links = 0; names.length > 0 && links < MOST_LINKS; ) {
    const next = join(place, names.shift() as string);
    const target = await targetOf(next);
    if (target === null) place = next;
    else {
      goOnWith(target);
      links++;
    }
  }
  return join(place, ...names);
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
