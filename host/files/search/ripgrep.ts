import { assertFolder } from "../../disk/assertFolder";
import { runRipgrep } from "./runRipgrep";

/**
 * Options of every search. The three folders named here are never searched, even if the project's ignore rules allow
 * it.
 */
const ALWAYS = [
  "--hidden",
  "--no-require-git",
  "--no-ignore-dot",
  ...[".git", ".vantre", "node_modules"].flatMap((name) => ["--glob", `!${name}`]),
];
const LONGEST_SEARCH_MS = 30_000;

/**
 * Searches a folder. Returns false if the search took too long.
 *
 * `begin` is called when ripgrep starts. If ripgrep runs out of memory, it's started again with options that need less
 * memory, and `begin` is called again. The function that `begin` returns gets the output piece by piece. If the piece's
 * last line is incomplete, the function returns this line, and it's put before the next piece. To end the search, it
 * returns null.
 */
export async function ripgrep(
  folder: string,
  args: string[],
  begin: () => (output: string) => string | null,
  longestMs = LONGEST_SEARCH_MS,
): Promise<boolean> {
  await assertFolder(folder);
  let rest: string | null = "";
  const { code, complaint } = await runRipgrep(
    [...ALWAYS, ...args],
    { cwd: folder, timeout: longestMs },
    () => {
      const take = begin();
      rest = "";
      return (output) => {
        rest = take(rest + output);
        return rest !== null;
      };
    },
  );
  if (code !== null && complaint && rest === "") throw new Error(complaint.trim());
  return code !== null || rest === null;
}
