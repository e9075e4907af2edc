import { existsSync } from "node:fs";
import { basename, dirname } from "node:path";
import { MADE_HERE } from "../disk/documents";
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
 * The file at `path` or its folder was renamed, and perhaps not for the first time. Returns what the user reviews of this:
 * both renames together. If they cancel out, both names are the same.
 */
export function joinRenames(earlier: Rename | undefined, next: Rename, path: string): Rename | undefined {
  let joined = next;
  if (earlier && isInside(path, earlier.to)) {
    const isSame = next.from === earlier.to;
    joined = {
      from: isSame ? earlier.from : movedPath(path, backwards(earlier)),
      to: isSame ? next.to : movedPath(path, next),
      at: earlier.at,
    };
  }
  // Documents that an agent has brought out of its hidden folder stay where the user finds them.
  const isBroughtOut = joined.from.includes(MADE_HERE) && !joined.to.includes(MADE_HERE);
  return isBroughtOut ? undefined : joined;
}

/**
 * A command can rename a folder and then a file in it. This returns such renames with the names from before the first and
 * after the last of them, the innermost first.
 */
export const wholeRenames = (renames: readonly Rename[]): Rename[] =>
  renames
    .map((rename, place) => ({
      ...rename,
      from: renames
        .slice(0, place)
        .reduceRight((path, earlier) => movedPath(path, backwards(earlier)), rename.from),
      to: renames.slice(place + 1).reduce(movedPath, rename.to),
    }))
    .sort((a, b) => b.to.length - a.to.length);

/**
 * When a revert gives something its old name back, nothing else has this name any more. But the review still knows the
 * files that the chat had made there and that the revert has deleted. They get the new name in exchange. So if the revert
 * is undone, the same exchange brings each file to where it was.
 */
export const exchangeOf = (path: string, rename: Rename): Rename =>
  isInside(path, rename.to) ? backwards(rename) : rename;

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
