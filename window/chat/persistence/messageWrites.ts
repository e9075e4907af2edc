/*
 * Routes message changes down two paths: streamed updates are gathered first and committed later,
 * while a save pushes out what was gathered under its own key and then commits directly. Both
 * paths share one commits object built on one set of write chains. Waiting for a chat therefore
 * means emptying the collector first and then watching the chains.
 */
import { createHistoryCommits } from "./historyCommits";
import { historyKey, isKeyOfChat } from "./historyKey";
import { adoptMaterializedChat } from "./materialize";
import { createStreamedMutations } from "./streamedMutations";
import type { MessageWrites } from "./types";
import { createWriteChains } from "./writeChains";

/** Stores changed messages. The changes are applied to the host's history of the chat one after another. */
export function createMessageWrites() {
  const chains = createWriteChains();
  const commits = createHistoryCommits(chains);
  const streamed = createStreamedMutations(commits);

  const writes: MessageWrites = {
    upsertMessageForPath: async (projectPath, chatId, { mutation, onCommitted }) =>
      streamed.collect(projectPath, chatId, mutation, onCommitted),

    saveMessagesForPath: async (projectPath, chatId, { mutation, onCommitted }) => {
      streamed.flush(historyKey(projectPath, chatId));
      await commits.apply(projectPath, chatId, mutation, [], undefined, onCommitted);
    },

    flushSessionWrites: async (chatId) => {
      // A failed streamed update must have left its error behind before `takeError` looks for it,
      // so the wait comes first.
      await settleWrites(chatId);
      const failure = streamed.takeError(chatId);
      if (failure) throw failure.error;
    },

    adoptMaterializedChatForPath: adoptMaterializedChat,
  };

  /** Waits until all writes of the chat have ended, even if some of them fail. */
  async function settleWrites(chatId: string): Promise<void> {
    // A write can be queued while the others are awaited, so the check repeats until no chain is
    // left.
    for (;;) {
      streamed.flushChat(chatId);
      const writing = writesOf(chatId);
      if (writing.length === 0) return;
      await Promise.all(writing);
    }
  }

  const writesOf = (chatId: string) => chains.pending((key) => isKeyOfChat(key, chatId));

  const hasPendingWrites = (chatId: string): boolean =>
    streamed.hasPending(chatId) || writesOf(chatId).length > 0;

  return { ...writes, settleWrites, hasPendingWrites };
}
