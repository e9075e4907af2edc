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
import { readHead, resolveName } from "./git/readHead";
import { push, readRemotes } from "./git/remotes";
import { findRepository, inWriteQueue, type Repository } from "./git/repository";

export interface AutoCommitServices {
  settings: Settings;
  turns: OpenTurns;
  fileChanges: FileChanges;
  windows: Windows;
  hostModels: HostModels;
  callModel: CallModel;
}

const MESSAGE_MS = 10_000;

/** Commits what a turn wrote when it ends, and pushes, as far as the user has switched these on. */
export function commitAfterTurns(services: AutoCommitServices): void {
  const { settings, turns, fileChanges, windows, hostModels, callModel } = services;
  const commits = () => settings.preferences().autoCommitEnabled;
  const pushes = () => commits() && settings.preferences().autoPushEnabled;
  /** What agents write in the background, between two turns, goes into the next turn's commit. */
  const writtenByChat = new Map<string, Set<string>>();
  const headByTurn = new Map<string, Promise<string | null | undefined>>();
  const inChatOrder = createQueues();

  fileChanges.followWrites({
    mayWrite: (chatId) => inChatOrder(chatId, async () => {}),
    written: ({ chatId, filePath }) => {
      if (commits())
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

  /** Answers the repository, unless it is in no state for commits that nobody looks at. */
  async function commitTurn({ chatId, project, page }: RunningTurn, written: string[]) {
    const repository = await findRepository(project).catch(() => undefined);
    if (!repository) return;
    const { root } = repository;
    return inWriteQueue(repository, async () => {
      const { branch, inProgressOperation } = await readHead(repository);
      if (!branch || inProgressOperation) return;
      const made = await commitOwnFiles(root, written, async (compared) => {
        const preset = hostModels.helper();
        return preset && writeCommitMessage(root, compared, { callModel, preset, limitMs: MESSAGE_MS });
      });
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

  const pushTurn = ({ chatId, project, page }: RunningTurn, repository: Repository, before: string | null) =>
    inWriteQueue(repository, async () => {
      const { root } = repository;
      if ((await resolveName(root, "HEAD")) === before || (await readRemotes(root)).length === 0) return;
      const error = await push(root).then(() => undefined, failureText);
      windows.send(page, "auto-push:completed", { projectDir: project, chatId, success: !error, error });
    });
}
