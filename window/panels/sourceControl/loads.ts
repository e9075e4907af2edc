/*
 * Loads what the source control panel shows and writes it to the shared store. A load reads the
 * folder from getWorkingRoot, asks the host through runGitCall and, after the wait, checks that
 * its answer is still wanted before it writes. refresh is the full reload: it reads the repository
 * and both lists side by side, and findRepoInfo may switch to another repository on the way.
 * syncHead is the cheap check that decides whether a full reload, a reload of the working changes
 * or nothing is needed.
 */
import type { GitRepoInfo, GitRepository, GitResult } from "../../../contract";
import { beginLoad, invalidateOtherLoads, runGitCall } from "./gitCalls";
import { readMessageDraft } from "./messageDrafts";
import { pickRepository, rememberActiveRepo } from "./repositoryChoice";
import { followWorkingSelection } from "./selection";
import {
  getWorkingRoot,
  NO_HISTORY,
  SOURCE_CONTROL_INITIAL_STATE,
  type SourceControlState,
  selectWriting,
  useSourceControlStore,
} from "./store";

const COMMIT_PAGE_SIZE = 200;

const { getState: get, setState: set } = useSourceControlStore;

/**
 * The store merges only top-level fields, so the other flag has to be copied along.
 */
const setLoading = (flags: Partial<SourceControlState["loading"]>) =>
  set({ loading: { ...get().loading, ...flags } });

/**
 * Keeps the list of repositories in step with what was just read. Does nothing if the project's
 * folder is itself the repository.
 */
function updateActiveEntry(fields: Partial<GitRepository>): void {
  const { repositories, activeRepoPath } = get();
  if (activeRepoPath)
    set({
      repositories: repositories.map((one) => (one.root === activeRepoPath ? { ...one, ...fields } : one)),
    });
}

/**
 * Resets the state but loads nothing, so refresh has to follow. The same path returns early and
 * keeps the state.
 */
export function setProjectPath(projectPath: string | null): void {
  if (projectPath === get().projectPath) return;
  invalidateOtherLoads();
  set({ ...SOURCE_CONTROL_INITIAL_STATE, projectPath, commitMessage: readMessageDraft(projectPath) });
}

/**
 * Keeps the project and its repositories, and resets everything else. The "repo" load is spared,
 * because findRepoInfo calls this in the middle of one and refresh still checks isCurrent
 * afterwards.
 */
function switchRepository(activeRepoPath: string | null): void {
  const { projectPath, repositories } = get();
  invalidateOtherLoads("repo");
  set({
    ...SOURCE_CONTROL_INITIAL_STATE,
    projectPath,
    repositories,
    activeRepoPath,
    commitMessage: readMessageDraft(activeRepoPath ?? projectPath),
    loading: { repo: true, commits: false },
  });
}

/**
 * Reads the project's repository, or one below its folder. Returns undefined if a newer load has started, or if a
 * running write prevents a change of repository.
 */
async function findRepoInfo(
  projectPath: string,
  isCurrent: () => boolean,
): Promise<GitResult<GitRepoInfo> | undefined> {
  const askFor = (folder: string) => runGitCall(window.hostAPI.gitRepoInfo(folder));
  const nested = get().activeRepoPath;
  const answer = await askFor(nested ?? projectPath);
  // An invalid path counts as missing only for a nested repository, which may have been deleted.
  // For the project's own folder it is reported as it is.
  const isMissing =
    !answer.ok && (answer.code === "NOT_A_REPO" || (nested && answer.code === "INVALID_PATH"));
  if (!isMissing || !isCurrent()) return answer;
  const found = await runGitCall(window.hostAPI.gitDiscoverRepos(projectPath));
  if (!isCurrent()) return;
  set({ repositories: found.ok ? found.data : [] });
  const picked = pickRepository(projectPath, get().repositories);
  // Also true if nothing was found and nothing was active (null on both sides): the first error
  // then stands.
  if (picked === nested) return answer;
  if (selectWriting(get())) return;
  switchRepository(picked);
  // With nothing left to pick, the project's folder is asked again, so the error is about that
  // folder and not the vanished repository.
  return askFor(picked ?? projectPath);
}

/** A success is news until another commit is checked out: "Committed 5fd13fa" may then name one that is gone. */
function stillNews(notice: SourceControlState["writeNotice"], head: string | null) {
  if (notice?.tone !== "ok") return notice;
  // The first read after the command stores its head. If that is "b", the notice stays while the
  // head is "b" and goes with the next one. The default replaces only undefined, so a stored null
  // is kept.
  const { seenAt = head } = notice;
  return seenAt === head ? { ...notice, seenAt } : null;
}

export async function refresh(): Promise<void> {
  const { projectPath } = get();
  if (!projectPath) return;
  const isCurrent = beginLoad("repo");
  setLoading({ repo: true });
  const loadLists = () => Promise.all([refreshWorkingChanges(), loadCommits("first")]);
  // Loads the lists at the same time as the repository's data, and again if that turns out to be another repository.
  const [listedRoot, lists] = [getWorkingRoot(), loadLists()];
  const answer = await findRepoInfo(projectPath, isCurrent);
  // A newer refresh has set the loading flag for itself, so an outdated one must not clear it.
  if (!isCurrent()) return;
  setLoading({ repo: false });
  if (!answer) return;
  if (!answer.ok) return set({ repo: null, repoError: answer, commits: null, workingFiles: null });
  const repo = answer.data;
  // A pinned branch that no longer exists can't show a history, so the view goes back to the
  // checked-out one.
  const isBranchGone = get().branchMode === "pinned" && !repo.branches.includes(get().branch ?? "");
  if (isBranchGone) set({ branchMode: "auto" });
  if (get().branchMode === "auto" && get().branch !== repo.branch)
    set({ branch: repo.branch, expandedSha: null });
  set({ repo, repoError: null, writeNotice: stillNews(get().writeNotice, repo.head) });
  updateActiveEntry({ branch: repo.branch });
  // The early lists are of use only if they came from the same folder and not from a pinned branch
  // that is gone. In auto mode the request names no branch, so a new `repo.branch` alone needs no
  // second load.
  await (getWorkingRoot() === listedRoot && !isBranchGone ? lists : loadLists());
}

export async function refreshRepositories(): Promise<void> {
  const { projectPath, activeRepoPath } = get();
  if (!projectPath || !activeRepoPath) return;
  const isCurrent = beginLoad("repositories");
  const found = await runGitCall(window.hostAPI.gitDiscoverRepos(projectPath));
  if (!isCurrent() || !found.ok) return;
  set({ repositories: found.data });
  // refresh then gets an error for the missing folder and picks another repository in
  // findRepoInfo.
  if (!found.data.some(({ root }) => root === activeRepoPath)) await refresh();
}

export async function selectRepository(root: string): Promise<void> {
  const { projectPath, activeRepoPath } = get();
  // A running write belongs to the shown repository, so no change is allowed until it ends.
  if (!projectPath || root === activeRepoPath || selectWriting(get())) return;
  switchRepository(root);
  rememberActiveRepo(projectPath, root);
  await refresh();
}

export async function refreshWorkingChanges(): Promise<void> {
  const root = getWorkingRoot();
  if (!root) return;
  const isCurrent = beginLoad("working");
  const answer = await runGitCall(window.hostAPI.gitWorkingChanges(root));
  if (!isCurrent()) return;
  if (!answer.ok) return set({ workingFiles: null, workingError: answer });
  set({ workingFiles: answer.data, workingError: null });
  const hasConflicts = answer.data.some(({ kind }) => kind === "unmerged");
  // Success notices are dropped by stillNews, but errors pass through it, so a conflict notice
  // ends here once no file is unmerged.
  if (!hasConflicts && get().writeNotice?.code === "CONFLICTS") set({ writeNotice: null });
  updateActiveEntry({ changeCount: answer.data.length });
  followWorkingSelection(answer.data);
}

/** Detects changes from a terminal or an agent, because git's own folder isn't watched. */
export async function syncHead(): Promise<void> {
  const root = getWorkingRoot();
  const { repo, repoError } = get();
  // Without a first result there is nothing to compare with, and a running refresh brings newer
  // data anyway.
  if (!root || (!repo && !repoError) || get().loading.repo) return;
  const answer = await runGitCall(window.hostAPI.gitHead(root));
  // Compares the object itself: whoever stored another `repo` during the wait has made this answer
  // outdated.
  if (get().repo !== repo || get().loading.repo) return;
  // The folder may have become readable: created, restored or trusted. This runs every few seconds, so everything is
  // reloaded only if that can succeed.
  if (!repo) {
    const isReadable = answer.ok && (await runGitCall(window.hostAPI.gitRepoInfo(root))).ok;
    return isReadable && get().repoError === repoError ? refresh() : undefined;
  }
  // Other errors may pass, so the shown data stays until the next check.
  if (!answer.ok)
    return answer.code === "INVALID_PATH" || answer.code === "NOT_A_REPO" ? refresh() : undefined;
  const { branch, sha, refsStamp, inProgressOperation, indexStamp } = answer.data;
  const isSame =
    branch === repo.branch &&
    sha === repo.head &&
    refsStamp === repo.refsStamp &&
    inProgressOperation === repo.inProgressOperation;
  if (!isSame) return refresh();
  if (indexStamp === repo.indexStamp) return;
  // Stores the new stamp first; otherwise the next check would see the same difference and reload
  // again.
  set({ repo: { ...repo, indexStamp } });
  await refreshWorkingChanges();
}

async function loadCommits(page: "first" | "next"): Promise<void> {
  const root = getWorkingRoot();
  if (!root) return;
  const isCurrent = beginLoad("commits");
  const shown = get().commits ?? [];
  const held = page === "first" ? [] : shown;
  // Reloads as many commits as were shown, so that the user keeps their scroll position.
  const pages = page === "first" ? Math.ceil(shown.length / COMMIT_PAGE_SIZE) : 1;
  // With 450 commits shown, a first page asks for 3 * 200 = 600; with none shown, for 200. A next
  // page is 200 and skips those held.
  const limit = Math.max(1, pages) * COMMIT_PAGE_SIZE;
  setLoading({ commits: true });
  const request = {
    ref: (get().branchMode === "pinned" && get().branch) || undefined,
    limit,
    skip: held.length,
  };
  const answer = await runGitCall(window.hostAPI.gitCommits(root, request));
  if (!isCurrent()) return;
  setLoading({ commits: false });
  // A failed next page keeps the commits held so far, a failed first page leaves an empty list.
  // Clearing `hasMoreCommits` keeps loadMoreCommits from asking again.
  if (!answer.ok) return set({ commits: held, commitsError: answer, hasMoreCommits: false });
  // Removes duplicates: a new commit shifts the pages, so the last one of a page appears again on the next.
  const known = new Set(held.map(({ sha }) => sha));
  set({
    commits: [...held, ...answer.data.filter(({ sha }) => !known.has(sha))],
    commitsError: null,
    hasMoreCommits: answer.data.length === limit,
  });
}

export async function loadMoreCommits(): Promise<void> {
  if (!get().loading.commits && get().hasMoreCommits) await loadCommits("next");
}

/** Shows the history of a branch without checking it out. */
export async function selectBranch(branch: string): Promise<void> {
  if (branch === get().branch && get().branchMode === "pinned") return;
  // Has to come before loadCommits, which reads the number of shown commits and the branch from
  // the store.
  set({ ...NO_HISTORY, branch, branchMode: "pinned" });
  await loadCommits("first");
}

export async function followHead(): Promise<void> {
  if (get().branchMode === "auto") return;
  set({ branchMode: "auto" });
  await refresh();
}

export async function toggleCommit(sha: string): Promise<void> {
  if (sha === get().expandedSha) return set({ expandedSha: null });
  set({ expandedSha: sha, commitFilesError: null });
  const root = getWorkingRoot();
  // Files already read are reused until the history is reset.
  if (!root || get().commitFiles[sha]) return;
  const answer = await runGitCall(window.hostAPI.gitCommitFiles(root, sha));
  // The user may have collapsed this commit or expanded another during the wait.
  if (get().expandedSha !== sha) return;
  set(
    answer.ok ? { commitFiles: { ...get().commitFiles, [sha]: answer.data } } : { commitFilesError: answer },
  );
}
