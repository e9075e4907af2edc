import { BENCHMARKS_FOLDER, TEST_RUNS } from "../../contract";
import { createQueues } from "../async/inOrder";
import { firstUse } from "../channels/firstUse";
import type { Chats } from "../chats/chats";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { HostModels } from "../models/hostModels";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { OpenTurns } from "../turns/openTurns";
import type { Windows } from "../windows/windows";
import type { CommittedWork } from "./commitTurns";

export interface AutoCommitServices {
  settings: Settings;
  chats: Pick<Chats, "record" | "folder">;
  turns: OpenTurns;
  fileChanges: FileChanges;
  windows: Windows;
  hostModels: HostModels;
  callModel: CallModel;
}

export interface AutoCommits {
  /** Commits and pushes the files that `find` returns, if the user has switched this on. Resolves after the commit. */
  commit(work: CommittedWork, find: () => Promise<string[]>): Promise<void>;
  /** From now on, the files that `find` returns aren't committed automatically. Their paths must have no links. */
  leaveOut(find: () => Promise<string[]>): void;
}

/**
 * Benchmarks aren't part of the project. The tests of a plan are only needed until it's done, and the user can then delete
 * them.
 */
const staysInProject = (path: string): boolean =>
  ![`${BENCHMARKS_FOLDER}/`, TEST_RUNS].some((folder) => path.replaceAll("\\", "/").includes(`/${folder}`));

/**
 * A turn is the work on one message of a chat. After each turn, the files that it wrote are committed and pushed, as
 * far as the user has switched this on.
 */
export function commitAfterTurns(services: AutoCommitServices): AutoCommits {
  const { settings, turns, fileChanges } = services;
  const git = firstUse(async () => (await import("./commitTurns")).createTurnCommits(services));
  const commits = () => settings.preferences().autoCommitEnabled;
  const pushes = () => commits() && settings.preferences().autoPushEnabled;
  /**
   * The files that each chat has written since its last automatic commit, without those that the user has reverted. The key
   * is the chat's id.
   */
  const writtenByChat = new Map<string, Set<string>>();
  /**
   * The repository's latest commit before a turn runs its first command. If there is a newer one at the end of the
   * turn, a command has committed. The key is the turn's token. The value is null if there was no commit yet.
   */
  const headByTurn = new Map<string, string | null>();
  const inChatOrder = createQueues();
  let findLeftOut = async (): Promise<string[]> => [];

  async function commit(
    work: CommittedWork,
    findWritten: () => Promise<string[]>,
    headBefore?: string | null,
  ): Promise<void> {
    const { pathsOf } = fileChanges;
    const findOwn = async () => ({
      written: (await findWritten()).flatMap(pathsOf),
      leftOut: (await findLeftOut()).flatMap(pathsOf),
    });
    const committing = inChatOrder(work.chatId, async () =>
      (await git()).commitWork(work, findOwn).finally(() => writtenByChat.delete(work.chatId)),
    );
    committing
      .then(async (done) => {
        if (done && pushes()) await (await git()).pushWork(work, done, headBefore);
      })
      .catch(async (error) => (await git()).tellFailure(work, error));
    await committing.catch(() => {});
  }

  fileChanges.followWrites({
    // A chat's next turn can begin while the files of its last turn are still being committed. The new turn's writes
    // wait until that's done, so that the commit doesn't contain them.
    mayWrite: (chatId, by) =>
      inChatOrder(chatId, async () => {
        const turn = turns.running(chatId);
        if (by !== "command" || !turn || headByTurn.has(turn.token) || !pushes()) return;
        const head = await (await git()).headOf(turn).catch(() => undefined);
        if (head !== undefined) headByTurn.set(turn.token, head);
      }),
    written: ({ chatId, filePath }) => {
      if (commits() && staysInProject(filePath))
        writtenByChat.set(chatId, (writtenByChat.get(chatId) ?? new Set<string>()).add(filePath));
    },
    reverted: ({ chatId, filePath }) => {
      const written = writtenByChat.get(chatId);
      for (const path of written ?? [])
        if (fileChanges.pathsOf(path).includes(filePath)) written?.delete(path);
    },
  });

  turns.onTurn({
    admitted: () => {},
    ended: (turn) => {
      const { chatId, token } = turn;
      const headBefore = headByTurn.get(token);
      headByTurn.delete(token);
      if (!commits()) writtenByChat.delete(chatId);
      else if (writtenByChat.has(chatId) || headBefore !== undefined)
        void commit(turn, async () => [...(writtenByChat.get(chatId) ?? [])], headBefore);
    },
  });

  return {
    commit: async (work, find) => {
      if (commits()) await commit(work, async () => (await find()).filter(staysInProject));
    },
    leaveOut: (find) => {
      findLeftOut = find;
    },
  };
}
