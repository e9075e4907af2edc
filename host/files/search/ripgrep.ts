import { assertFolder } from "../disk/assertFolder";
import { startRipgrep } from "./startRipgrep";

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
 * Runs ripgrep in a folder. `take` gets the output as it comes, answers what it couldn't use yet, or null
 * when it has enough. False when time ran out before the search was through.
 */
export async function ripgrep(
  folder: string,
  args: string[],
  take: (output: string) => string | null,
  longestMs = LONGEST_SEARCH_MS,
): Promise<boolean> {
  await assertFolder(folder);
  const search = await startRipgrep([...ALWAYS, ...args], { cwd: folder, timeout: longestMs });
  return new Promise((done, failed) => {
    let rest: string | null = "";
    let complaint = "";
    search.stdout.setEncoding("utf8").on("data", (output: string) => {
      if (rest === null) return;
      try {
        rest = take(rest + output);
      } catch (error) {
        rest = null;
        failed(error);
      }
      if (rest === null) search.kill();
    });
    search.stderr.setEncoding("utf8").on("data", (text: string) => {
      complaint = (complaint + text).slice(0, 1000);
    });
    search.on("error", failed);
    search.on("close", (code, signal) => {
      // A folder that can't be read spoils the code, but not what was found elsewhere.
      const isRefused = code !== null && code > NOTHING_FOUND && rest === "" && complaint.includes("error");
      if (isRefused) failed(new Error(complaint.trim()));
      else done(signal === null || rest === null);
    });
  });
}
