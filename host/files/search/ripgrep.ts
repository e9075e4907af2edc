import { assertFolder } from "../../disk/assertFolder";
import { runRipgrep } from "./runRipgrep";

/** What no search looks at, beside what the project's ignore rules say. */
const ALWAYS = [
  "--hidden",
  "--no-require-git",
  "--no-ignore-dot",
  ...[".git", ".vantre", "node_modules"].flatMap((name) => ["--glob", `!${name}`]),
];
const LONGEST_SEARCH_MS = 30_000;
const NOTHING_FOUND = 1;

/**
 * Searches a folder. `begin` gives what gets the output as it comes, and answers what that couldn't use yet, or null
 * when it has enough. False when time ran out before the search was through.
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
  // A folder that can't be read spoils the code, but not what was found elsewhere.
  if (code !== null && code > NOTHING_FOUND && rest === "" && complaint.includes("error"))
    throw new Error(complaint.trim());
  return code !== null || rest === null;
}
