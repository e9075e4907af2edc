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
  /** without `path`, the whole commit is selected */
  | { kind: "commit"; sha: string; path?: string };

type RemoteKind = "push" | "pull";
export type WriteKind = "stage" | "discard" | "stash" | "commit" | "suggest" | RemoteKind;

interface WriteNotice {
  tone: "ok" | "error";
  text: string;
  /** the code of the error that the notice reports */
  code?: GitErrorCode;
  /** the commit that was checked out after the command; unset until the repository was read again */
  seenAt?: string | null;
}

export interface SourceControlState {
  projectPath: string | null;
  /** the repositories below the project's folder, if the folder isn't a repository itself */
  repositories: GitRepository[];
  /** the shown one of `repositories` */
  activeRepoPath: string | null;
  repo: GitRepoInfo | null;
  repoError: GitError | null;
  /** the branch whose history is shown; null for a detached HEAD */
  branch: string | null;
  /** "auto" follows the checked-out branch */
  branchMode: "auto" | "pinned";
  /** null until loaded */
  workingFiles: GitWorkingFile[] | null;
  workingError: GitError | null;
  commits: GitCommit[] | null;
  commitsError: GitError | null;
  hasMoreCommits: boolean;
  expandedSha: string | null;
  commitFiles: Record<string, GitCommitFile[] | undefined>;
  commitFilesError: GitError | null;
  selection: SourceControlSelection | null;
  /** null while loading */
  patch: string | null;
  patchError: GitError | null;
  loading: { repo: boolean; commits: boolean };
  commitMessage: string;
  busy: Exclude<WriteKind, RemoteKind> | null;
  /** separate from `busy`: a remote can take minutes to respond, and files can still be staged meanwhile */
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

/** The git command that is running for the user. */
export const selectWriting = ({ busy, remoteBusy }: SourceControlState): WriteKind | null =>
  remoteBusy ?? busy;

/** The folder in which git runs. */
export function getWorkingRoot(): string | null {
  const { activeRepoPath, projectPath } = useSourceControlStore.getState();
  return activeRepoPath ?? projectPath;
}
