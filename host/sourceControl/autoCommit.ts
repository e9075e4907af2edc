import { join } from "node:path";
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
import { openUncommitted } from "./openUncommitted";

export interface AutoCommitServices {
  dataDir: string;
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
  const uncommitted = openUncommitted(join(services.dataDir, "uncommitted.json"));
  /**
   * The repository's latest commit before a turn runs its first command. If there is a newer one at the end of the
   * turn, a command has committed. The key is the turn's token. The value is null if there was no commit yet.
   */
  const headByTurn = new Map<string, string | null>();
  const inChatOrder = createQueues();
  let findLeftOut = async (): Promise<string[]> => [];

  /** Commits what the chat has written, and the files that `findMore` returns. */
  async function commit(
    work: CommittedWork,
    findMore: () => Promise<string[]>,
    headBefore?: string | null,
  ): Promise<void> {
    const { pathsOf } = fileChanges;
    const findOwn = async () => ({
      written: [...(uncommitted.of(work.chatId)?.files ?? []), ...(await findMore())].flatMap(pathsOf),
      leftOut: (await findLeftOut()).flatMap(pathsOf),
    });
    const committing = inChatOrder(work.chatId, async () => {
      const done = await (await git()).commitWork(work, findOwn);
      if (!done?.hasFailed) uncommitted.forget(work.chatId);
      return done;
    });
    committing
      .then(async (done) => {
        if (done?.mayPush && pushes()) await (await git()).pushWork(work, done, headBefore);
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
      if (commits() && staysInProject(filePath)) uncommitted.add(chatId, filePath);
    },
    reverted: ({ chatId, filePath }) =>
      uncommitted.remove(chatId, (path) => fileChanges.pathsOf(path).includes(filePath)),
  });

  turns.onTurn({
    admitted: ({ chatId, project }) => {
      const left = uncommitted.of(chatId);
      if (!left) return;
      // After a commit has failed, the user can commit the files themselves. What they write there then is theirs alone.
      inChatOrder(chatId, async () => {
        const committed = await (await git()).listCommitted(project.folder, left.writtenAt);
        uncommitted.remove(chatId, (path) => committed.has(path));
      }).catch(() => {});
    },
    ended: (turn) => {
      const { chatId, token } = turn;
      const headBefore = headByTurn.get(token);
      headByTurn.delete(token);
      const own = uncommitted.of(chatId);
      if (!commits()) uncommitted.forget(chatId);
      else if (own?.isDue || headBefore !== undefined) {
        if (own) own.isDue = false;
        void commit(turn, async () => [], headBefore);
      }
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
