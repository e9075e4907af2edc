/** The project's repository: state, staging, commits, and the automatic commit after a turn. */

import type { ModelPreset } from "./models";

export type GitErrorCode =
  | "GIT_FAILED"
  | "NOT_A_REPO"
  | "GIT_MISSING"
  | "INVALID_PATH"
  | "BAD_ARGS"
  | "INVALID_REF"
  | "TIMEOUT"
  | "STOPPED"
  | "TOO_LARGE"
  | "NOTHING_TO_STASH"
  | "MESSAGE_TOO_LONG"
  | "NO_MODEL"
  | "NO_CHANGES"
  | "ONLY_NEW_FILES"
  | "SUGGEST_FAILED"
  | "CONFLICTS"
  | "NOTHING_TO_DO"
  | "PARTIAL_WRITE"
  | "REMOTE_AHEAD"
  | "REMOTE_FAILED";

export interface GitError {
  code: GitErrorCode;
  /** Git's own message, if it gave one */
  message: string;
}

export type GitResult<Data> = { ok: true; data: Data } | ({ ok: false } & GitError);

export type GitOperation = "merge" | "rebase" | "cherry-pick" | "revert";

/** A cheap way to notice that somebody else has changed the repository. */
export interface GitHead {
  /** null when HEAD is detached */
  branch: string | null;
  /** null before the first commit */
  sha: string | null;
  /** changes whenever a branch or a tag is made, moved or deleted */
  refsStamp: string;
  /** changes whenever something is staged or unstaged */
  indexStamp: string;
  inProgressOperation: GitOperation | null;
}

export interface GitRepoInfo extends Omit<GitHead, "sha"> {
  root: string;
  head: string | null;
  detached: boolean;
  branches: string[];
  upstream: string | null;
  ahead: number;
  behind: number;
}

/** A repository that was found below a project's folder. */
export interface GitRepository {
  root: string;
  relativePath: string;
  branch: string | null;
  changeCount: number | null;
}

export interface GitWorkingFile {
  kind: "tracked" | "untracked" | "unmerged";
  /** from the repository's root, with "/" */
  path: string;
  /** the earlier path of a moved file */
  origPath?: string;
  /** Git's letters for the staged and the unstaged side. "." means unchanged. */
  indexStatus: string;
  worktreeStatus: string;
}

export interface GitCommit {
  sha: string;
  shortSha: string;
  parents: string[];
  subject: string;
  body: string;
  author: string;
  date: string;
  /** the branches and tags at this commit, such as "HEAD -> refs/heads/main" */
  refs: string[];
}

export interface GitCommitFile {
  path: string;
  origPath?: string;
  status: string;
  /** null for a file that isn't text */
  additions: number | null;
  deletions: number | null;
}

export interface CommitPage {
  /** a local branch; by default HEAD */
  ref?: string;
  limit: number;
  skip: number;
}

export interface CommitOptions {
  /** commits the changes of all tracked files */
  stageAll?: boolean;
}

export interface GitWriteAnswer {
  /** one line for the user */
  summary?: string;
}

export interface GitDiscardAnswer {
  /** how many files were restored or deleted */
  discarded: number;
  /** a line for each file that was left alone, or that stays as a new file */
  remarks: string[];
}

export interface ProjectGitStatus {
  hasGitFolder: boolean;
  gitCliInstalled: boolean;
  gitCliVersion?: string | null;
  ghCliInstalled?: boolean;
  ghCliVersion?: string | null;
  glabCliInstalled?: boolean;
  glabCliVersion?: string | null;
  /** without user name and token */
  remoteOrigin?: string | null;
  dirtyFileCount?: number;
  untrackedFileCount?: number;
}

export type FilePatchRequest =
  { path: string; untracked?: boolean; staged?: boolean } | { sha: string; path: string };

/** The first argument is the repository folder; "git:repo-info" and "git:discover-repos" take any folder. */
export interface SourceControlRequests {
  "project:getGitStatus"(project: string): ProjectGitStatus;
  "git:repo-info"(folder: string): GitResult<GitRepoInfo>;
  "git:discover-repos"(folder: string): GitResult<GitRepository[]>;
  "git:head"(repo: string): GitResult<GitHead>;
  "git:working-changes"(repo: string): GitResult<GitWorkingFile[]>;
  "git:commits"(repo: string, page: CommitPage): GitResult<GitCommit[]>;
  "git:commit-files"(repo: string, sha: string): GitResult<GitCommitFile[]>;
  "git:file-patch"(repo: string, request: FilePatchRequest): GitResult<string>;
  "git:commit-patch"(repo: string, commit: { sha: string }): GitResult<string>;
  "git:stage"(repo: string, paths: string[]): GitResult<GitWriteAnswer>;
  "git:unstage"(repo: string, paths: string[]): GitResult<GitWriteAnswer>;
  "git:stash"(repo: string, paths: string[]): GitResult<GitWriteAnswer>;
  "git:discard"(repo: string, tracked: string[], untracked: string[]): GitResult<GitDiscardAnswer>;
  "git:commit"(repo: string, message: string, options?: CommitOptions): GitResult<GitWriteAnswer>;
  "git:push"(repo: string): GitResult<GitWriteAnswer>;
  "git:pull"(repo: string): GitResult<GitWriteAnswer>;
  /** ends the Git commands that are still running in the repository */
  "git:stop"(repo: string): GitResult<GitWriteAnswer>;
  "git:fetch"(repo: string): GitResult<GitWriteAnswer>;
  "git:suggest-commit-message"(repo: string, preset: ModelPreset | null): GitResult<string>;
  "auto-commit:set-enabled"(enabled: boolean): void;
  "auto-commit:get-enabled"(): boolean;
  "auto-push:set-enabled"(enabled: boolean): void;
  "auto-push:get-enabled"(): boolean;
}

export interface SourceControlEvents {
  "auto-commit:completed"(result: {
    projectDir: string;
    chatId: string;
    success: boolean;
    message?: string;
    error?: string;
    files?: string[];
    /** tracked files that have changed during the turn, and that the commit has left out */
    left?: string[];
  }): void;
  "auto-push:completed"(result: {
    projectDir: string;
    chatId: string;
    success: boolean;
    error?: string;
  }): void;
}
