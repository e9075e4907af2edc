/*
 * Turns git's working-tree entries into what the source control panel needs: staged and unstaged
 * groups, status letters, selections and path lists.
 */
import type { GitWorkingFile } from "../../../contract";
import type { SourceControlSelection } from "./store";

// A file that was changed again after staging is both staged and unstaged.
export const isStagedChange = ({ kind, indexStatus }: GitWorkingFile): boolean =>
  kind === "tracked" && indexStatus !== ".";
export const isUnstagedChange = ({ kind, worktreeStatus }: GitWorkingFile): boolean =>
  kind !== "tracked" || worktreeStatus !== ".";

export function statusLetterFor(file: GitWorkingFile, staged: boolean): string {
  // An untracked file gives "A" whatever `staged` is. Only tracked files use the two status
  // columns: index "M" and worktree "." give "M" when `staged` is true.
  if (file.kind !== "tracked") return file.kind === "unmerged" ? "U" : "A";
  return staged ? file.indexStatus : file.worktreeStatus;
}

export const selectionOf = ({ path, kind }: GitWorkingFile, staged: boolean): SourceControlSelection => ({
  kind: "working",
  path,
  untracked: kind === "untracked",
  staged,
});

export const pathsOf = (files: GitWorkingFile[]): string[] => files.map(({ path }) => path);
