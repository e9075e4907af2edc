import { BENCHMARKS_FOLDER, PERMISSION_MODE_LABELS, PermissionMode } from "../../contract";
import type { Chats } from "../chats/chats";
import { mayReadChat } from "../chats/mayReadChat";
import type { FileChanges } from "../fileChanges/fileChanges";
import { createQueues } from "../files/disk/inOrder";
import type { HostModels } from "../models/hostModels";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { OpenTurns } from "../turns/openTurns";
import type { RunningTurn } from "../turns/turns";
import type { Windows } from "../windows/windows";
import { writeCommitMessage } from "./commitMessage";
import { commitOwnFiles, failureText } from "./commitOwnFiles";
import { isCommittedByHand } from "./git/commit";
import { findStartedProgram } from "./git/findStartedProgram";
import { GitFailure } from "./git/GitFailure";
import { readGit } from "./git/readGit";
import { readHead, resolveName } from "./git/readHead";
import { push, readRemotes } from "./git/remotes";
import { findRepository, inWriteQueue, type Repository } from "./git/repository";

export interface AutoCommitServices {
  settings: Settings;
  chats: Pick<Chats, "record" | "folder">;
  turns: OpenTurns;
  fileChanges: FileChanges;
  windows: Windows;
  hostModels: HostModels;
  callModel: CallModel;
}

const MESSAGE_MS = 10_000;

/** HEAD also moves when the user commits in the panel or changes the branch during a turn. */
async function hasTurnMovedHead(root: string, before: string | null): Promise<boolean> {
  const head = await resolveName(root, "HEAD");
  if (!head || head === before || isCommittedByHand(root, head)) return false;
  return !(await readGit(root, ["log", "-g", "-1", "--format=%gs", "HEAD", "--"])).startsWith("checkout:");
}

/** Commits what a turn wrote when it ends, and pushes, as far as the user has switched these on. */
export function commitAfterTurns(services: AutoCommitServices): void {
  const { settings, chats, turns, fileChanges, windows, hostModels, callModel } = services;
  const commits = () => settings.preferences().autoCommitEnabled;
  const pushes = () => commits() && settings.preferences().autoPushEnabled;
  /** What agents write in the background, between two turns, goes into the next turn's commit. */
  const writtenByChat = new Map<string, Set<string>>();
  const headByTurn = new Map<string, Promise<string | null | undefined>>();
  const inChatOrder = createQueues();

  fileChanges.followWrites({
    mayWrite: (chatId) => inChatOrder(chatId, async () => {}),
    written: ({ chatId, filePath }) => {
      // What a model writes for a benchmark is no work on the project.
      if (commits() && !filePath.split(/[\\/]/).includes(BENCHMARKS_FOLDER))
        writtenByChat.set(chatId, (writtenByChat.get(chatId) ?? new Set<string>()).add(filePath));
    },
  });

  turns.onTurn({
    admitted: ({ chatId, token, project }) => {
      if (pushes())
        headByTurn.set(
          token,
          inChatOrder(chatId, () => resolveName(project, "HEAD").catch(() => undefined)),
        );
    },
    ended: (turn) => {
      const written = [...(writtenByChat.get(turn.chatId) ?? [])];
      const headBefore = headByTurn.get(turn.token);
      writtenByChat.delete(turn.chatId);
      headByTurn.delete(turn.token);
      if (!commits() || (written.length === 0 && !headBefore)) return;
      inChatOrder(turn.chatId, () => commitTurn(turn, written))
        .then(async (repository) => {
          const before = await headBefore;
          if (repository && before !== undefined && pushes()) await pushTurn(turn, repository, before);
        })
        .catch((error) => {
          const { page, project: projectDir, chatId } = turn;
          windows.send(page, "auto-commit:completed", {
            projectDir,
            chatId,
            success: false,
            error: failureText(error),
          });
        });
    },
  });

  /**
   * Nobody can be asked once the turn is over. Leaving the program out instead would commit what a hook is
   * there to refuse, or what a filter is there to encrypt.
   */
  async function refusePrograms({ project, chatId }: RunningTurn, root: string, command: "commit" | "push") {
    const unasking = PermissionMode.EverythingYes;
    if ((await chats.record(project, chatId))?.permissionMode === unasking) return;
    const program = await findStartedProgram(root, command);
    if (program)
      throw new GitFailure(
        "GIT_FAILED",
        `A ${command} would run ${program}, which happens unasked only in "${PERMISSION_MODE_LABELS[unasking]}". You can ${command} in Source Control.`,
      );
  }

  /** Answers the repository, unless it is in no state for commits that nobody looks at. */
  async function commitTurn(turn: RunningTurn, written: string[]) {
    const { chatId, project, page } = turn;
    const repository = await findRepository(project).catch(() => undefined);
    if (!repository) return;
    const { root } = repository;
    return inWriteQueue(repository, async () => {
      const { branch, inProgressOperation } = await readHead(repository);
      if (!branch || inProgressOperation) return;
      const describe = async (compared: string[]) => {
        const preset = hostModels.helper();
        if (!preset || !(await mayReadChat(preset, chats.folder(project, chatId)))) return undefined;
        return writeCommitMessage(root, compared, { callModel, preset, limitMs: MESSAGE_MS });
      };
      const made = await commitOwnFiles(root, written, describe, () => refusePrograms(turn, root, "commit"));
      if (made)
        windows.send(page, "auto-commit:completed", {
          projectDir: project,
          chatId,
          success: !made.error,
          ...made,
        });
      return repository;
    });
  }

  const pushTurn = (turn: RunningTurn, repository: Repository, before: string | null) =>
    inWriteQueue(repository, async () => {
      const { root } = repository;
      const { chatId, project, page } = turn;
      if (!(await hasTurnMovedHead(root, before)) || (await readRemotes(root)).length === 0) return;
      const error = await refusePrograms(turn, root, "push")
        .then(() => push(root))
        .then(() => undefined, failureText);
      windows.send(page, "auto-push:completed", { projectDir: project, chatId, success: !error, error });
    });
}
