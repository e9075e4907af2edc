import { basename, join, resolve } from "node:path";
import { inPortions } from "../../async/inPortions";
import { readIdentity } from "../../disk/identityOf";
import { type Rename, withoutReplacing } from "../../fileChanges/renames";
import { skimCommand } from "../commands/skimCommand";

/** Returns which files and folders are at these paths now. */
async function readIdentities(paths: ReadonlySet<string>): Promise<Map<string, string>> {
  const found = await inPortions([...paths], async (path) => ({ path, identity: await readIdentity(path) }));
  return new Map(found.flatMap(({ path, identity }) => (identity ? [[path, identity]] : [])));
}

/**
 * Call this before a command of an agent starts. When the command has ended, the returned function tells which files and
 * folders it has renamed with `mv` or `git mv`: where each was before, and where it is now. Files that have replaced others
 * are left out.
 */
export async function watchMoves(command: string, projectDir: string): Promise<() => Promise<Rename[]>> {
  let folder = projectDir;
  const moves = skimCommand(command).parts.flatMap(({ words }) => {
    const [program, ...rest] = words[0] === "git" ? words.slice(1) : words;
    const paths = rest.filter((word) => !/^-|[<>]/.test(word)).map((path) => resolve(folder, path));
    if (program === "cd" && paths.length > 0) folder = paths[0];
    const target = paths.pop();
    if (program !== "mv" || !target) return [];
    return paths.map((from) => ({ from, places: [target, join(target, basename(from))] }));
  });
  const named = new Set(moves.flatMap(({ from, places }) => [from, ...places]));
  const before = await readIdentities(named);

  /** Where the command has moved what was at `path`, as far as its words tell. */
  const placesOf = (path: string) =>
    moves.reduce((places, move) => (places.includes(move.from) ? move.places : places), [path]);

  return async () => {
    const now = await readIdentities(named);
    const placeOf = new Map(Array.from(now, ([path, identity]) => [identity, path]));
    const known = new Set(before.values());
    const isNew = (path: string) => now.has(path) && !known.has(now.get(path) ?? "");
    const renames = Array.from(before, ([from, identity]): Rename => {
      // Some programs, such as `sed -i`, replace the file that they change, which makes it another one.
      const to = placeOf.get(identity) ?? placesOf(from).findLast(isNew);
      return { from, to: to ?? from };
    });
    return withoutReplacing(
      renames.filter(({ from, to }) => from !== to),
      (path) => before.has(path),
    );
  };
}
