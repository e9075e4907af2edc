/*
 * Reads one page of the commit history, from a given branch or from HEAD. The branch is first
 * resolved to a commit hash, and git's output is then cut into fixed groups of fields. A
 * repository or checked-out branch without commits gives an empty list, while an unknown branch is
 * an error.
 */
import type { CommitPage, GitCommit } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { resolveName } from "../../system/git/resolveName";
import { runGit } from "../../system/git/runGit";
import { readBranch } from "./readHead";

/**
 * The order must match the destructuring in `readCommits`.
 */
const FIELDS = ["%H", "%h", "%P", "%s", "%b", "%an", "%ad", "%D"];

/** Returns the newest commit of a branch, or null if the branch is checked out but has no commit yet. */
async function findTip(root: string, branch: string): Promise<string | null> {
  const args = ["show-ref", "--verify", "--hash", `refs/heads/${branch}`];
  const tip = (await runGit("unasked", root, args, { accepts: [1, 128] })).trim();
  if (!tip && branch !== (await readBranch(root))) throw new GitFailure("INVALID_REF", branch);
  return tip || null;
}

export async function readCommits(root: string, { ref, limit, skip }: CommitPage): Promise<GitCommit[]> {
  if (![limit, skip].every((count) => Number.isInteger(count) && count >= 0))
    throw new GitFailure("BAD_ARGS");
  const tip = ref ? await findTip(root, ref) : "HEAD";
  if (!tip) return [];
  const log = await runGit("unasked", root, [
    ...[
      "log",
      "--topo-order",
      "--decorate=full",
      "--no-show-signature",
      "--no-color",
      "--encoding=UTF-8",
      "-z",
    ],
    ...["--date=format-local:%Y-%m-%d %H:%M", `--format=${FIELDS.join("%x00")}`],
    ...[`--max-count=${limit}`, `--skip=${skip}`, tip, "--"],
  ]).catch(async (error) => {
    // `git log` also fails when HEAD has no commit yet. Only then is the error replaced by an
    // empty history.
    if (await resolveName(root, "HEAD")) throw error;
    return "";
  });
  const fields = log.split("\0");
  const commits: GitCommit[] = [];
  // Each commit ends with a NUL too, so two commits give 17 pieces. The loop stops at 16 and skips
  // the empty last one.
  for (let at = 0; at + FIELDS.length <= fields.length; at += FIELDS.length) {
    const [sha, shortSha, parents, subject, body, author, date, refs] = fields.slice(at, at + FIELDS.length);
    // Splitting an empty text would give `[""]`, so a first commit would seem to have a parent.
    const list = (text: string, separator: string) => (text ? text.split(separator) : []);
    commits.push({
      sha,
      shortSha,
      parents: list(parents, " "),
      subject,
      body,
      author,
      date,
      refs: list(refs, ", "),
    });
  }
  return commits;
}
