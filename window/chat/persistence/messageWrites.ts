import type { ChatMessage } from "../../../contract";
import { HistoryError } from "../history/errors";
import type { ConversationMutation } from "../history/mutation";
import { hostAPI } from "../hostAPI";
import { createHistoryCommits, hasHistoryApi } from "./historyCommits";
import { historyKey, isKeyOfChat } from "./historyKey";
import { adoptMaterializedChat, ensureChatExists } from "./materialize";
import { createStreamedMessages } from "./streamedMessages";
import { createStreamedMutations } from "./streamedMutations";
import type { MessageWrites, OnCommitted } from "./types";
import { createWriteChains } from "./writeChains";

/**
 * Stores messages. If the host numbers the revisions of its histories, changes are applied to the chat's
 * history one after another. An older host receives the window's own messages and lists.
 */
export function createMessageWrites() {
  const chains = createWriteChains();
  const commits = createHistoryCommits(chains);
  const streamed = createStreamedMutations(commits);
  const streamedMessages = createStreamedMessages((projectPath, chatId, message) =>
    appendWhole(projectPath, chatId, message),
  );

  const commit = (
    projectPath: string,
    chatId: string,
    mutation: ConversationMutation,
    onCommitted?: OnCommitted,
  ) => commits.apply(projectPath, chatId, mutation, [], undefined, onCommitted);

  /** Commits a change after the streamed updates that were collected before it. */
  function commitAfterStreamed(
    projectPath: string,
    chatId: string,
    mutation: ConversationMutation,
    onCommitted?: OnCommitted,
  ) {
    streamed.flush(historyKey(projectPath, chatId));
    return commit(projectPath, chatId, mutation, onCommitted);
  }

  const refuseWholeLists = () => {
    if (hasHistoryApi()) throw new Error(HistoryError.MutationRequired);
  };

  const appendWhole = (projectPath: string, chatId: string, message: ChatMessage) =>
    chains.run(chatId, async () => {
      await ensureChatExists(projectPath, chatId);
      await hostAPI().chatAppendMessage?.(projectPath, chatId, message);
    });

  const writes: MessageWrites = {
    upsertMessageForPath: async (projectPath, chatId, message, options = {}) => {
      const { mutation, onCommitted, immediate } = options;
      if (mutation) {
        if (immediate || mutation.deletes || mutation.activePath)
          await commitAfterStreamed(projectPath, chatId, mutation, onCommitted);
        else streamed.collect(projectPath, chatId, mutation, onCommitted);
        return;
      }
      refuseWholeLists();
      if (immediate) {
        streamedMessages.drop(chatId, message.id);
        await appendWhole(projectPath, chatId, message);
      } else streamedMessages.collect(projectPath, chatId, message);
    },

    saveMessagesForPath: async (projectPath, chatId, messages, options = {}) => {
      if (options.mutation) {
        await commitAfterStreamed(projectPath, chatId, options.mutation, options.onCommitted);
        return;
      }
      refuseWholeLists();
      streamedMessages.drop(chatId);
      await chains.run(chatId, async () => {
        await ensureChatExists(projectPath, chatId);
        await hostAPI().chatSaveChatMessages?.(projectPath, chatId, messages);
      });
    },

    saveActiveBranchPathForPath: async (projectPath, chatId, messages, activeBranchPath, options = {}) => {
      if (options.mutation) {
        await commitAfterStreamed(projectPath, chatId, options.mutation, options.onCommitted);
        return true;
      }
      refuseWholeLists();
      streamedMessages.drop(chatId);
      return chains.run(chatId, async () =>
        Boolean(
          await hostAPI().chatSaveChatMessagesWithActivePath?.(
            projectPath,
            chatId,
            messages,
            activeBranchPath,
          ),
        ),
      );
    },

    applyConversationMutationForPath: commit,

    flushSessionWrites: async (chatId) => {
      await settleWrites(chatId);
      const failure = streamed.takeError(chatId);
      if (failure) throw failure.error;
    },

    loadMessagesForPath: async (projectPath, chatId) => {
      const messages = await hostAPI().chatGetChatMessages?.(projectPath, chatId);
      return Array.isArray(messages) ? messages : [];
    },

    adoptMaterializedChatForPath: adoptMaterializedChat,
  };

  /** Waits until all writes of the chat have ended, even if some of them fail. */
  async function settleWrites(chatId: string): Promise<void> {
    for (;;) {
      streamed.flushChat(chatId);
      streamedMessages.flush(chatId);
      const writing = writesOf(chatId);
      if (writing.length === 0) return;
      await Promise.all(writing);
    }
  }

  const writesOf = (chatId: string) => chains.pending((key) => key === chatId || isKeyOfChat(key, chatId));

  const hasPendingWrites = (chatId: string): boolean =>
    streamed.hasPending(chatId) || streamedMessages.hasPending(chatId) || writesOf(chatId).length > 0;

  return { ...writes, settleWrites, hasPendingWrites };
}
