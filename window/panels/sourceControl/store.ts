import { create } from "zustand";
import type {
  GitCommit,
  GitCommitFile,
  GitError,
  GitErrorCode,
  GitRepoInfo,
  GitRepository,
  GitWorkingFile,
} from "../../../contract";

export type SourceControlSelection =
  | { kind: "working"; path: string; untracked: boolean; staged: boolean }
  /** without a path, the whole commit */
  | { kind: "commit"; sha: string; path?: string };

type RemoteKind = "push" | "pull";
export type WriteKind = "stage" | "discard" | "stash" | "commit" | "suggest" | RemoteKind;

/** What the user most likely does about a notice. */
export type NextStep = "stageNewFiles" | "pull";

interface WriteNotice {
  tone: "ok" | "error";
  text: string;
  next?: NextStep;
  /** of the failure that it tells */
  code?: GitErrorCode;
}

export interface SourceControlState {
  projectPath: string | null;
  /** those below a project's folder that is no repository itself */
  repositories: GitRepository[];
  /** the one of them that is shown */
  activeRepoPath: string | null;
  repo: GitRepoInfo | null;
  repoError: GitError | null;
  /** whose history is shown; null for that of a detached HEAD */
  branch: string | null;
  /** "auto" follows the checked-out branch */
  branchMode: "auto" | "pinned";
  /** null until they are known */
  workingFiles: GitWorkingFile[] | null;
  workingError: GitError | null;
  commits: GitCommit[] | null;
  commitsError: GitError | null;
  hasMoreCommits: boolean;
  expandedSha: string | null;
  commitFiles: Record<string, GitCommitFile[] | undefined>;
  commitFilesError: GitError | null;
  selection: SourceControlSelection | null;
  /** null while it loads */
  patch: string | null;
  patchError: GitError | null;
  loading: { repo: boolean; commits: boolean };
  commitMessage: string;
  busy: Exclude<WriteKind, RemoteKind> | null;
  /** a remote may stay silent for minutes, in which files can still be staged */
  remoteBusy: RemoteKind | null;
  writeNotice: WriteNotice | null;
}

export const NO_HISTORY = {
  commits: null,
  commitsError: null,
  hasMoreCommits: false,
  expandedSha: null,
  commitFiles: {},
  commitFilesError: null,
} satisfies Partial<SourceControlState>;

export const SOURCE_CONTROL_INITIAL_STATE: SourceControlState = {
  ...NO_HISTORY,
  projectPath: null,
  repositories: [],
  activeRepoPath: null,
  repo: null,
  repoError: null,
  branch: null,
  branchMode: "auto",
  workingFiles: null,
  workingError: null,
  selection: null,
  patch: null,
  patchError: null,
  loading: { repo: false, commits: false },
  commitMessage: "",
  busy: null,
  remoteBusy: null,
  writeNotice: null,
};

export const useSourceControlStore = create<SourceControlState>()(() => SOURCE_CONTROL_INITIAL_STATE);

/** What git is doing for the user. */
export const selectWriting = ({ busy, remoteBusy }: SourceControlState): WriteKind | null =>
  remoteBusy ?? busy;

/** Where git is run. */
export function getWorkingRoot(): string | null {
  const { activeRepoPath, projectPath } = useSourceControlStore.getState();
  return activeRepoPath ?? projectPath;
}
