import { resolveName } from "./resolveName";
import { runGit } from "./runGit";

/** Git's log of the repository names automatic commits like this, if `GIT_REFLOG_ACTION` is set to it. */
export const AUTOMATIC = "auto-commit";

/** In Git's log, these are automatic commits, and moves to another commit that commit nothing themselves. */
const NOT_BY_USER = [`${AUTOMATIC}:`, "checkout:", "reset:"];

const readLog = (root: string, args: string[], accepts?: number[]) =>
  runGit("unasked", root, ["log", "-g", "--date=unix", ...args, "HEAD", "--"], { accepts });

/**
 * Returns the newest place in Git's log: the latest commit, and when the repository got there, such as
 * `<commit> HEAD@{1735514905}`. Without a log, it's only the commit. It's null if there is none.
 */
export const readPlace = async (root: string): Promise<string | null> =>
  (await readLog(root, ["-1", "--format=%H %gd"], [128])).trim() || resolveName(root, "HEAD");

/** One automatic commit, or all that the user has committed before the next one. */
interface Step {
  /** the commits before and after it */
  commits: [string, string];
  isAutomatic: boolean;
}

/** Returns what was committed between two places in Git's log, on any branch. */
export async function listSteps(root: string, from: string, to: string): Promise<Step[]> {
  // The newest entry comes first. Each has its place and then a text such as `commit: <message>`.
  const entries = (await readLog(root, ["--format=%H %gd %gs"])).split("\n");
  const commitAt = (place: string) => place.split(" ", 1)[0];
  const steps: Step[] = [];
  const add = (before: string, after: string, isAutomatic = false) => {
    if (before !== after) steps.unshift({ commits: [before, after], isAutomatic });
  };
  let end = commitAt(to);
  for (let at = entries.findIndex((entry) => entry.startsWith(to)); at >= 0 && at < entries.length; at++) {
    if (entries[at].startsWith(from)) break;
    const [commit, , action] = entries[at].split(" ", 3);
    if (!NOT_BY_USER.includes(action)) continue;
    add(commit, end);
    end = commitAt(entries[at + 1] || from);
    if (action === `${AUTOMATIC}:`) add(end, commit, true);
  }
  add(commitAt(from), end);
  return steps;
}
