import { stat } from "node:fs/promises";
import { join } from "node:path";
import { PERMISSION_MODE_LABELS, PermissionMode } from "../../contract";
import { inPortions } from "../async/inPortions";
import type { Caller } from "../channels";
import { mayReadChat } from "../chats/mayReadChat";
import { GitFailure } from "../system/git/GitFailure";
import { resolveName } from "../system/git/resolveName";
import { runGit } from "../system/git/runGit";
import type { ReservedTurn, RunningTurn } from "../turns/turns";
import type { AutoCommitServices } from "./autoCommit";
import { writeCommitMessage } from "./commitMessage";
import { commitOwnFiles, failureText, type OwnFiles } from "./commitOwnFiles";
import { isCommittedByHand } from "./git/commit";
import { findStartedProgram } from "./git/findStartedProgram";
import { isTracked, readChanges } from "./git/readChanges";
import { readBranch, readHead } from "./git/readHead";
import { push, readRemotes } from "./git/remotes";
import { findRepository, inRemoteQueue, inWriteQueue, type Repository } from "./git/repository";

/** A chat's work, and the page (one loaded window of Vantre) that is told of its commit. */
export type CommittedWork = Pick<ReservedTurn, "chatId" | "project" | "page"> &
  Partial<Pick<RunningTurn, "startedAt">>;

const MESSAGE_MS = 10_000;

/**
 * Whether a command of the agent has made a commit. `before` is the newest commit before the commands. If the user has
 * committed in Source Control or a command has switched to another branch, that doesn't count.
 */
async function hasCommandCommitted(root: string, before: string | null): Promise<boolean> {
  const head = await resolveName(root, "HEAD");
  if (!head || head === before || isCommittedByHand(root, head)) return false;
  return !(await runGit("unasked", root, ["log", "-g", "-1", "--format=%gs", "HEAD", "--"])).startsWith(
    "checkout:",
  );
}

/**
 * Lists tracked files that have changed since then, and aren't committed. They can be the user's, but tests and builds
 * also write such files.
 */
async function listLeft(root: string, since: number): Promise<string[]> {
  const changes = (await readChanges(root)).filter(isTracked);
  const left = await inPortions(changes, async ({ path }) => {
    const stats = await stat(join(root, path)).catch(() => null);
    return stats && stats.mtimeMs >= since ? path : [];
  });
  return left.flat();
}

/** Lists the files that somebody has committed since then. */
async function listCommitted(folder: string, since: number): Promise<ReadonlySet<string>> {
  const { root } = await findRepository(folder);
  // Git knows only the second of a commit.
  const after = `--since=${Math.floor(since / 1000) + 1}`;
  // Without `--first-parent`, git lists no files of a merge.
  const listed = ["--first-parent", "--name-only", "--no-renames", "-z"];
  const args = ["log", after, "--format=", ...listed, "HEAD", "--"];
  const paths = (await runGit("unasked", root, args)).split("\0").filter(Boolean);
  return new Set(paths.map((path) => join(root, path)));
}

/** Commits the files that a chat has written, and pushes the commit. */
export function createTurnCommits({ chats, turns, windows, hostModels, callModel }: AutoCommitServices) {
  /** Calls `tell` with the page that had the turn. If that was reloaded, the next page that shows the chat is told. */
  function toPageOf(work: CommittedWork, tell: (page: Caller) => void): void {
    const { page, chatId } = work;
    const shown = windows.has(page.pageId) ? page : turns.pagesThatShow(chatId).at(0);
    if (shown) return tell(shown);
    const stop = turns.onShown((id) => {
      if (id !== chatId) return;
      stop();
      toPageOf(work, tell);
    });
  }

  /**
   * Throws if the commit or push would make git run hooks or filters of the project, unless the chat may run all
   * commands unasked. Switching the hooks off and committing anyway wouldn't be safe: a hook may be there to keep
   * passwords out of commits.
   */
  async function refusePrograms(
    { project, chatId }: CommittedWork,
    root: string,
    command: "commit" | "push",
  ) {
    const unasking = PermissionMode.EverythingYes;
    if ((await chats.record(project, chatId))?.permissionMode === unasking) return;
    const program = await findStartedProgram(root, command);
    if (program)
      throw new GitFailure(
        "GIT_FAILED",
        `A ${command} would run ${program}, which happens unasked only in "${PERMISSION_MODE_LABELS[unasking]}". You can ${command} in Source Control.`,
      );
  }

  async function commitWork(work: CommittedWork, findOwn: () => Promise<OwnFiles>) {
    const { chatId, project, startedAt } = work;
    const repository = await findRepository(project.folder).catch(() => undefined);
    if (!repository) return;
    const { root } = repository;
    return inWriteQueue(repository, async () => {
      const { branch, inProgressOperation } = await readHead(repository);
      const obstacle = inProgressOperation
        ? `A ${inProgressOperation} is in progress`
        : !branch && "No branch is checked out";
      const describe = async (compared: string[]) => {
        const preset = hostModels.helper(project);
        if (!preset || !(await mayReadChat(preset, chats.folder(project, chatId)))) return undefined;
        return writeCommitMessage(root, compared, { callModel, preset, limitMs: MESSAGE_MS });
      };
      const permit = async () => {
        if (obstacle)
          throw new GitFailure("GIT_FAILED", `${obstacle}. You can commit in Source Control afterwards.`);
        if ((await readBranch(root)) !== branch)
          throw new GitFailure(
            "GIT_FAILED",
            `You have left the branch ${branch} meanwhile. You can commit in Source Control.`,
          );
        await refusePrograms(work, root, "commit");
      };
      const made = await commitOwnFiles(root, findOwn, describe, permit);
      const hasFailed = made?.error !== undefined;
      const hasCommitted = made !== undefined && !hasFailed;
      if (made) {
        const left = hasCommitted && startedAt ? await listLeft(root, startedAt).catch(() => []) : [];
        const result = { projectDir: project.folder, chatId, success: hasCommitted, ...made, left };
        toPageOf(work, (page) => windows.send(page, "auto-commit:completed", result));
      }
      return { repository, hasCommitted, hasFailed, mayPush: !obstacle };
    });
  }

  /**
   * Pushes if there is a new commit. `before` is the newest commit before the first command of the turn that did the
   * work, or undefined if it ran no command.
   */
  const pushWork = (
    work: CommittedWork,
    { repository, hasCommitted }: { repository: Repository; hasCommitted: boolean },
    before: string | null | undefined,
  ) =>
    inRemoteQueue(repository, async () => {
      const { root } = repository;
      const { chatId, project } = work;
      if (!hasCommitted && (before === undefined || !(await hasCommandCommitted(root, before)))) return;
      if ((await readRemotes(root)).length === 0) return;
      const error = await refusePrograms(work, root, "push")
        .then(() => push(repository))
        .then(() => undefined, failureText);
      const result = { projectDir: project.folder, chatId, success: !error, error };
      toPageOf(work, (page) => windows.send(page, "auto-push:completed", result));
    });

  function tellFailure(work: CommittedWork, error: unknown): void {
    const { project, chatId } = work;
    const result = { projectDir: project.folder, chatId, success: false, error: failureText(error) };
    toPageOf(work, (page) => windows.send(page, "auto-commit:completed", result));
  }

  return {
    listCommitted,
    headOf: ({ project }: RunningTurn) => resolveName(project.folder, "HEAD"),
    commitWork,
    pushWork,
    tellFailure,
  };
}
