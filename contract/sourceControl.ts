/** The project's repository: state, staging, commits, and the automatic commit after a turn. */

export type GitResult<Data = unknown> =
  { ok: true; data: Data } | { ok: false; code: string; message: string };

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
  "git:repo-info"(folder: string): GitResult;
  "git:discover-repos"(folder: string): GitResult;
  "git:head"(repo: string): GitResult;
  "git:working-changes"(repo: string): GitResult;
  "git:commits"(repo: string, page: { ref?: string; limit: number; skip: number }): GitResult;
  "git:commit-files"(repo: string, sha: string): GitResult;
  "git:file-patch"(repo: string, request: FilePatchRequest): GitResult;
  "git:commit-patch"(repo: string, sha: string): GitResult;
  "git:stage"(repo: string, paths: string[]): GitResult;
  "git:unstage"(repo: string, paths: string[]): GitResult;
  "git:stash"(repo: string, paths: string[]): GitResult;
  "git:discard"(repo: string, paths: string[], options?: unknown): GitResult;
  "git:commit"(repo: string, message: string, options?: unknown): GitResult;
  "git:push"(repo: string): GitResult;
  "git:pull"(repo: string): GitResult;
  "git:fetch"(repo: string): GitResult;
  "git:suggest-commit-message"(repo: string, scope?: unknown): GitResult;
  "auto-commit:set-enabled"(enabled: boolean): void;
  "auto-commit:get-enabled"(): boolean;
  "auto-push:set-enabled"(enabled: boolean): void;
  "auto-push:get-enabled"(): boolean;
}

export interface SourceControlEvents {
  "auto-commit:completed"(result: {
    projectDir: string;
    success: boolean;
    message?: string;
    error?: string;
    files?: string[];
  }): void;
  "auto-push:completed"(result: { projectDir: string; success: boolean; error?: string }): void;
}
