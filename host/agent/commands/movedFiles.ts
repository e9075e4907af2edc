import { lstatSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import type { Rename } from "../../fileChanges/createRenames";
import { skimCommand } from "./skimCommand";

/** Returns the inode number, which stays the same when a file or folder is renamed. */
function numberOf(path: string): number | undefined {
  try {
    return lstatSync(path).ino;
  } catch {
    return undefined;
  }
}

/**
 * Call this before a command of an agent starts. When the command has ended, the returned function tells which files and
 * folders it has renamed with `mv` or `git mv`. Files that have replaced others are left out.
 */
export function watchMoves(command: string, projectDir: string): () => Rename[] {
  let folder = projectDir;
  const moves = skimCommand(command).parts.flatMap(({ words }) => {
    const [program, ...rest] = words[0] === "git" ? words.slice(1) : words;
    const paths = rest.filter((word) => !/^-|[<>]/.test(word)).map((path) => resolve(folder, path));
    if (program === "cd" && paths.length > 0) folder = paths[0];
    const target = paths.pop();
    if (program !== "mv" || !target) return [];
    return paths.map((from) => {
      const places = [target, join(target, basename(from))].filter((place) => !numberOf(place));
      return { from, places, number: numberOf(from) };
    });
  });
  return () =>
    moves.flatMap(({ from, places, number }) => {
      if (!number) return [];
      // Some programs, such as `sed -i`, replace the file that they change, which gives it another number.
      const isGone = !numberOf(from);
      const to =
        places.find((place) => numberOf(place) === number) ??
        places.findLast((place) => isGone && numberOf(place));
      return to ? { from, to } : [];
    });
}
