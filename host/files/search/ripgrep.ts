import { assertFolder } from "../../disk/assertFolder";
import { runRipgrep } from "./runRipgrep";

/** Options of every search. These three folders are left out, whatever the project's ignore rules say. */
const ALWAYS = [
  "--hidden",
  "--no-require-git",
  "--no-ignore-dot",
  ...[".git", ".vantre", "node_modules"].flatMap((name) => ["--glob", `!${name}`]),
];
const LONGEST_SEARCH_MS = 30_000;

/**
 * Searches a folder. `begin` returns the function that takes the output as it comes. That returns what it couldn't use
 * yet, or null when it has enough. False when time ran out before the search was through.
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
