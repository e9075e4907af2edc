import { readlink, realpath } from "node:fs/promises";
import { isAbsolute, join, parse, sep } from "node:path";

import { writtenPath } from "./writtenPath";

/** More than any system follows, so nothing can be reached behind them. */
const MOST_LINKS = 64;

export const isInside = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

/** Whether a path lies in a folder with its links followed. A link can come with a clone, and lead anywhere. */
export const staysInside = (path: string, folder: string): Promise<boolean> =>
  Promise.all([followLinks(path), followLinks(folder)]).then(
    ([place, root]) => isInside(place, root),
    () => false,
  );

/** The place that an absolute path leads to, also through links to something that doesn't exist yet. */
export const followLinks = (path: string): Promise<string> =>
  realpath(path).catch(async () => writtenPath("", await walk(path)));

/** Name by name, as the system does: ".." leaves the folder that a link has led to. */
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
  // The system would follow these, where we can't: a way too long to name, or a name that is no text.
  if (target === undefined || target?.includes("\uFFFD"))
    throw new Error("It can't be told where this path leads.");
  return target;
}
