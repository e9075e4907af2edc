import type { FilePatchRequest, GitCommitFile } from "../../../contract";
import { decodeLines } from "../../disk/textEncoding";
import { GitFailure } from "../../system/git/GitFailure";
import { checkPaths, literal } from "../../system/git/paths";
import { runGit } from "../../system/git/runGit";
import { readChanges } from "./readChanges";

/** Options that give every patch the same form, whatever the user has set for git. */
export const PLAIN_DIFF = [
  ...["--no-color", "--no-ext-diff", "--no-textconv", "--no-relative", "--submodule=short"],
  ...["--src-prefix=a/", "--dst-prefix=b/", "-M"],
];
const PATCH = { mostBytes: 5 * 1024 * 1024, decode: decodeLines };

/**
 * Returns the arguments with which git shows what a commit changes. A merge is compared with its first parent. Without
 * this, git would show no changes for most merges.
 */
function show(sha: string, form: string[]): string[] {
  if (!/^[0-9a-f]{4,64}$/i.test(sha)) throw new GitFailure("INVALID_REF", String(sha));
  return [
    "show",
    "--format=",
    "--no-show-signature",
    "--diff-merges=first-parent",
    ...PLAIN_DIFF,
    ...form,
    sha,
    "--",
  ];
}

export const readCommitPatch = (root: string, sha: string): Promise<string> =>
  runGit("unasked", root, show(sha, ["--patch"]), PATCH);

export async function readCommitFiles(root: string, sha: string): Promise<GitCommitFile[]> {
  const fields = (await runGit("unasked", root, show(sha, ["--raw", "--numstat", "-z"]))).split("\0");
  const files: GitCommitFile[] = [];
  let at = 0;
  while (fields[at].startsWith(":")) {
    const status = fields[at++].split(" ")[4][0];
    const moved = "RC".includes(status) && { origPath: fields[at++] };
    files.push({ status, ...moved, path: fields[at++], additions: null, deletions: null });
  }
  // After the list of files come the numbers of changed lines, in the same order. For a moved file, its two paths
  // follow in fields of their own.
  for (const file of files) {
    const [added, deleted] = fields[at].split("\t");
    if (added !== "-") Object.assign(file, { additions: Number(added), deletions: Number(deleted) });
    at += file.origPath ? 3 : 1;
  }
  return files;
}

/** The paths that git needs to show the patch of one file. Without its former path, a moved file would look new. */
const bothPaths = (path: string, origPath?: string) => (origPath ? [origPath, path] : [path]).map(literal);

export async function readFilePatch(root: string, request: FilePatchRequest): Promise<string> {
  const { path } = request;
  checkPaths([path]);
  if ("sha" in request) {
    const file = (await readCommitFiles(root, request.sha)).find((file) => file.path === path);
    return runGit(
      "unasked",
      root,
      [...show(request.sha, ["--patch"]), ...bothPaths(path, file?.origPath)],
      PATCH,
    );
  }
  const changes = (await readChanges(root)).filter((change) => change.path === path);
  if (request.untracked) {
    // Only a file that git lists as new is shown. `--no-index` would read any file, even one behind a link.
    const isNewFile = changes.some(({ kind, isRepository }) => kind === "untracked" && !isRepository);
    if (!isNewFile) return "";
    const args = ["diff", "--no-index", ...PLAIN_DIFF, "--", "/dev/null", path === "-" ? "./-" : path];
    return runGit("unasked", root, args, { ...PATCH, accepts: [1] });
  }
  const [change] = changes;
  const side = request.staged ? ["--cached"] : change?.kind === "unmerged" ? ["HEAD"] : [];
  const isMoved = (request.staged ? change?.indexStatus : change?.worktreeStatus) === "R";
  const paths = bothPaths(path, isMoved ? change.origPath : undefined);
  return runGit("unasked", root, ["diff", ...side, ...PLAIN_DIFF, "--", ...paths], PATCH);
}
