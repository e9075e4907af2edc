import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { MADE_HERE } from "../disk/documents";
import { followLinks, isInside } from "../disk/followLinks";

export interface Rename {
  from: string;
  to: string;
  /** when a chat's command or its review has renamed this; set if it can be a folder */
  at?: number;
}

export const backwards = ({ from, to }: Rename): Rename => ({ from: to, to: from });

export const movedPath = (path: string, { from, to }: Rename): string =>
  isInside(path, from) ? to + path.slice(from.length) : path;

/** Follows links, so that a file with several names is reviewed only once. */
export const placeOf = (path: string): Promise<string> =>
  followLinks(resolve(path)).catch(() => resolve(path));

/** Follows only the links above the file. After a link was renamed, it still leads to the same file. */
export const nameOf = async (path: string): Promise<string> =>
  join(await placeOf(dirname(path)), basename(path));

/** A name that nothing has, for a file whose new name isn't free yet, or that another has replaced. */
export const freeName = (path: string): string => join(dirname(path), `${randomUUID()} ${basename(path)}`);

export const isFreeName = (path: string): boolean =>
  /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12} /.test(basename(path));

/**
 * Leaves out files that have replaced others, since a replaced file is gone. A file can get the name of another that was
 * renamed too. `wasTaken` tells whether there was a file or folder with that name before.
 */
export function withoutReplacing(renames: readonly Rename[], wasTaken: (path: string) => boolean): Rename[] {
  const left = new Set(renames.map(({ from }) => from));
  const kept = renames.filter(({ to }) => left.has(to) || !wasTaken(to));
  return kept.length === renames.length ? kept : withoutReplacing(kept, wasTaken);
}

/**
 * `renames` tells where files and folders were before a command and where they are after it. This returns the same as
 * steps, of which each finds the new name free. If files have exchanged their names, one of them goes by way of another
 * name.
 */
export function inSteps(renames: readonly Rename[]): Rename[] {
  // Folders come before the files in them.
  let waiting = renames.toSorted((a, b) => a.from.length - b.from.length);
  const taken = new Set(waiting.map(({ from }) => from));
  const steps: Rename[] = [];
  const add = (path: string, to: string) => {
    const from = steps.reduce(movedPath, path);
    if (from !== to) steps.push({ from, to });
    taken.delete(path);
  };
  while (waiting.length) {
    const left = waiting.filter(({ from, to }) => {
      if (taken.has(to)) return true;
      add(from, to);
      return false;
    });
    if (left.length === waiting.length) add(left[0].from, freeName(left[0].from));
    waiting = left;
  }
  return steps;
}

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
