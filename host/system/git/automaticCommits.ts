import { runGit } from "./runGit";

const NAME = "auto-commit";

/** With these variables, Git's log of the repository names a commit as an automatic one. */
export const AS_AUTOMATIC = { GIT_REFLOG_ACTION: NAME };

/**
 * Returns how the repository got from one commit to another, without Vantre's automatic commits. Each step has the
 * commits before and after it.
 */
export async function listUserSteps(root: string, from: string, to: string): Promise<[string, string][]> {
  const log = await runGit("unasked", root, ["log", "-g", "--format=%H %gs", "HEAD", "--"]);
  // The newest commit comes first.
  const entries = log.split("\n").map((line) => line.split(" ", 2));
  const steps: [string, string][] = [];
  let end = to;
  for (let at = entries.findIndex(([commit]) => commit === to); at >= 0 && at < entries.length; at++) {
    const [commit, action] = entries[at];
    if (commit === from) break;
    if (action !== `${NAME}:`) continue;
    if (commit !== end) steps.unshift([commit, end]);
    end = entries[at + 1]?.[0] || from;
  }
  if (end !== from) steps.unshift([from, end]);
  return steps;
}
