import { basename, dirname, join, resolve } from "node:path";
import { followLinks } from "../disk/followLinks";

/** Follows links, so that a file with several names is reviewed only once. */
export const placeOf = (path: string): Promise<string> =>
  followLinks(resolve(path)).catch(() => resolve(path));

/** Follows only the links above the file. After a link was renamed, it still leads to the same file. */
export const nameOf = async (path: string): Promise<string> =>
  join(await placeOf(dirname(path)), basename(path));
