import { BENCHMARKS_FOLDER } from "../../contract";
import { createQueues } from "../async/inOrder";
import { firstUse } from "../channels/firstUse";
import type { Chats } from "../chats/chats";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { HostModels } from "../models/hostModels";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { OpenTurns } from "../turns/openTurns";
import type { Windows } from "../windows/windows";

export interface AutoCommitServices {
  settings: Settings;
  chats: Pick<Chats, "record" | "folder">;
  turns: OpenTurns;
  fileChanges: FileChanges;
  windows: Windows;
  hostModels: HostModels;
  callModel: CallModel;
}

/** When a turn ends, commits the files that it wrote, and then pushes, if the user has switched these on. */
export function commitAfterTurns(services: AutoCommitServices): void {
  const { settings, turns, fileChanges } = services;
  const git = firstUse(async () => (await import("./commitTurns")).createTurnCommits(services));
  const commits = () => settings.preferences().autoCommitEnabled;
  const pushes = () => commits() && settings.preferences().autoPushEnabled;
  /**
   * The files that each chat has written since its last commit. What its agents write between two turns goes into
   * the next turn's commit.
   */
  const writtenByChat = new Map<string, Set<string>>();
  /**
   * By turn: the commit before its first command, or null if the repository had none. It shows whether a command has
   * committed, and so whether to push. A turn without commands has no entry: if there are new commits after it, the
   * user has made them.
   */
  const headByTurn = new Map<string, string | null>();
  const inChatOrder = createQueues();

  fileChanges.followWrites({
    // Each write waits for this, and so for the commit of the chat's last turn. Otherwise that commit could contain
    // what the next turn writes.
    mayWrite: (chatId, by) =>
      inChatOrder(chatId, async () => {
        const turn = turns.running(chatId);
        if (by !== "command" || !turn || headByTurn.has(turn.token) || !pushes()) return;
        const head = await (await git()).headOf(turn).catch(() => undefined);
        if (head !== undefined) headByTurn.set(turn.token, head);
      }),
    written: ({ chatId, filePath }) => {
      // Files that a model writes for a benchmark aren't part of the project.
      if (commits() && !filePath.split(/[\\/]/).includes(BENCHMARKS_FOLDER))
        writtenByChat.set(chatId, (writtenByChat.get(chatId) ?? new Set<string>()).add(filePath));
    },
  });

  turns.onTurn({
    admitted: () => {},
    ended: (turn) => {
      const written = [...(writtenByChat.get(turn.chatId) ?? [])];
      const headBefore = headByTurn.get(turn.token);
      writtenByChat.delete(turn.chatId);
      headByTurn.delete(turn.token);
      if (!commits() || (written.length === 0 && headBefore === undefined)) return;
      inChatOrder(turn.chatId, async () => (await git()).commitTurn(turn, written))
        .then(async (done) => {
          if (done && pushes()) await (await git()).pushTurn(turn, done, headBefore);
        })
        .catch(async (error) => (await git()).tellFailure(turn, error));
    },
  });
}
