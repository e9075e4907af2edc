import { existsSync } from "node:fs";
import { basename, dirname } from "node:path";
import { isInside } from "../disk/followLinks";

export interface Rename {
  from: string;
  to: string;
  /** when a chat's command or its review has renamed this; set if it can be a folder */
  at?: number;
}

export const backwards = ({ from, to }: Rename): Rename => ({ from: to, to: from });

export const movedPath = (path: string, { from, to }: Rename): string =>
  isInside(path, from) ? to + path.slice(from.length) : path;

/**
 * The file at `path` or its folder is renamed again, or gets its old name back. Returns what both renames are together,
 * or undefined if they cancel out.
 */
export function joinRenames(earlier: Rename | undefined, next: Rename, path: string): Rename | undefined {
  if (!earlier || !isInside(path, earlier.to)) return next;
  const isSame = next.from === earlier.to;
  const joined = {
    from: isSame ? earlier.from : movedPath(path, backwards(earlier)),
    to: isSame ? next.to : movedPath(path, next),
    at: isSame ? earlier.at : undefined,
  };
  return joined.from === joined.to ? undefined : joined;
}

/**
 * If a file was renamed together with its folder, returns the rename of the folder. The other files in it were then
 * renamed too.
 */
export function renameOfFolder({ from, to }: Rename): Rename {
  const isOfFolder = basename(from) === basename(to) && !existsSync(dirname(from));
  return isOfFolder ? renameOfFolder({ from: dirname(from), to: dirname(to) }) : { from, to };
}

/** Remembers which files and folders the user or a chat's command has renamed since Vantre was started. */
export function createRenames() {
  const renames: Rename[] = [];
  const presentPath = (path: string) => renames.reduce(movedPath, path);
  return {
    add: (from: string, to: string): void => {
      if (presentPath(from) !== to) renames.push({ from, to });
    },
    /** Returns where a file is now that was at `path`. */
    presentPath,
    /**
     * Returns `path`, where the file is now, and the paths from which it is gone. A commit needs all of them, or else it
     * holds the file twice or not at all.
     */
    pathsOf: (path: string): string[] => {
      // Somebody may have made another file at `path` since the rename.
      const present = existsSync(path) ? path : presentPath(path);
      const former: string[] = [];
      let place = present;
      for (const { from, to } of renames.toReversed()) {
        if (!isInside(place, to)) continue;
        place = movedPath(place, backwards({ from, to }));
        if (presentPath(place) === present && !existsSync(place)) former.push(place);
      }
      return [...new Set([path, present, ...former])];
    },
  };
}
