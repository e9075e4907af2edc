/*
 * Connects the `git:` requests to the functions that work with git. Handlers for an existing
 * repository first find its root from the given folder. Reads then run at once, changes wait in
 * the repository's write queue, and pushes, pulls and fetches wait in its remote queue. Results
 * and failures go through `toGitResult`, and a stop request bypasses both queues.
 */
import type { RequestHandlers } from "../channels";
import type { CallModel } from "../models/modelCall";
import { toGitResult } from "../system/git/GitFailure";
import { stopGit } from "../system/git/stoppable";
import { suggestCommitMessage } from "./commitMessage";
import { checkHead } from "./git/checkHead";
import { commit } from "./git/commit";
import { discard } from "./git/discard";
import { discoverRepositories } from "./git/discoverRepositories";
import { type PresentPath, readWorkingFiles } from "./git/readChanges";
import { readCommits } from "./git/readCommits";
import { readCommitFiles, readCommitPatch, readFilePatch } from "./git/readPatches";
import { readRepoInfo } from "./git/readRepoInfo";
import { fetchRemote, pull, push } from "./git/remotes";
import { findRepository, inRemoteQueue, inWriteQueue, type Repository } from "./git/repository";
import { stage, stash, unstage } from "./git/staging";

/**
 * Takes no queue, so looking at a repository doesn't wait for a slow commit or push. The work gets
 * the root because git's paths are relative to it, while `folder` may lie below.
 */
const read = <Data>(folder: string, work: (root: string) => Promise<Data>) =>
  toGitResult(async () => work((await findRepository(folder)).root));

const write = <Data>(folder: string, work: (root: string) => Promise<Data>) =>
  toGitResult(async () => {
    // Runs inside `toGitResult`, so a folder without a repository is answered the same way as a
    // failed git command.
    const repository = await findRepository(folder);
    return inWriteQueue(repository, () => work(repository.root));
  });

const talk = <Data>(folder: string, work: (repository: Repository) => Promise<Data>) =>
  toGitResult(async () => {
    const repository = await findRepository(folder);
    // Passes the whole repository, since `pull` enters the write queue itself after its fetch.
    // Inside `write`, it would wait there for its own end.
    return inRemoteQueue(repository, () => work(repository));
  });

export const createGitRequests = (presentPath: PresentPath) =>
  ({
    "git:repo-info": (_caller, folder) => toGitResult(() => findRepository(folder).then(readRepoInfo)),
    "git:head": (_caller, folder) => toGitResult(() => checkHead(folder)),
    "git:discover-repos": (_caller, folder) => toGitResult(() => discoverRepositories(folder)),
    "git:working-changes": (_caller, folder) => read(folder, (root) => readWorkingFiles(root, presentPath)),
    "git:commits": (_caller, folder, page) => read(folder, (root) => readCommits(root, page)),
    "git:commit-files": (_caller, folder, sha) => read(folder, (root) => readCommitFiles(root, sha)),
    "git:file-patch": (_caller, folder, request) => read(folder, (root) => readFilePatch(root, request)),
    "git:commit-patch": (_caller, folder, commit) =>
      read(folder, (root) => readCommitPatch(root, commit.sha)),
    "git:stage": (_caller, folder, paths) => write(folder, (root) => stage(root, paths)),
    "git:unstage": (_caller, folder, paths) => write(folder, (root) => unstage(root, paths)),
    "git:stash": (_caller, folder, paths) => write(folder, (root) => stash(root, paths)),
    "git:discard": (_caller, folder, tracked, untracked) =>
      write(folder, (root) => discard(root, tracked, untracked)),
    "git:commit": (_caller, folder, message, options) =>
      write(folder, (root) => commit(root, message, options, presentPath)),
    "git:push": (_caller, folder) => talk(folder, push),
    "git:pull": (_caller, folder) => talk(folder, pull),
    "git:fetch": (_caller, folder) => talk(folder, fetchRemote),
    "git:stop": (_caller, folder) =>
      toGitResult(async () => {
        // Mustn't wait in a queue, or it would come after the very work it should end. The root is
        // looked up because running work is registered under it, not under the folder that was
        // asked for.
        stopGit((await findRepository(folder)).root);
        return {};
      }),
  }) satisfies Partial<RequestHandlers>;

export function gitChannels(callModel: CallModel, presentPath: PresentPath) {
  // Only this request needs a model, so the others can be created without one.
  const requests = {
    ...createGitRequests(presentPath),
    "git:suggest-commit-message": (_caller, folder, preset) =>
      read(folder, (root) => suggestCommitMessage(root, preset, callModel, presentPath)),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
