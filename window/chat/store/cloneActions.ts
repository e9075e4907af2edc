/*
 * Copies the visible branch of one chat into another under new ids, and later stores that copy
 * with the host. The two steps are separate calls: the first changes only the window, and the
 * second sends whatever messages the window then holds for the chat. Both return without an effect
 * if there is nothing to copy or store.
 */
import type { ChatMessage } from "../../../contract";
import { hostAPI } from "../hostAPI";
import { computeActiveBranchPath } from "../messages/branches";
import { ensureChatExists } from "../persistence/materialize";
import type { StoreParts } from "./parts";

export interface CloneActions {
  /** copies the shown messages of one chat into another, only in this window */
  cloneMessagesIntoSession(sourceChatId: string, targetChatId: string): void;
  /** stores the messages that were copied into a new chat with the host */
  storeClonedMessages(chatId: string): Promise<void>;
}

export function createCloneActions({ chats }: StoreParts): CloneActions {
  return {
    cloneMessagesIntoSession: (sourceChatId, targetChatId) => {
      const visible = chats.get().getVisibleMessages(sourceChatId);
      if (visible.length === 0) return;
      // All new ids are made first, because messages refer to each other in both directions. Links
      // to messages that aren't shown are dropped: if a message has the replies r1 and r2 and only
      // r2 is visible, its copy lists just the new id of r2.
      const newIds = new Map(visible.map(({ id }) => [id, crypto.randomUUID() as string]));
      const messages = visible.map(
        ({ workflowState: _, ...message }): ChatMessage => ({
          ...message,
          id: newIds.get(message.id) as string,
          parent_id: newIds.get(message.parent_id ?? "") ?? null,
          children_id: message.children_id.flatMap((id) => newIds.get(id) ?? []),
        }),
      );
      chats.install(targetChatId, { messages });
      const source = chats.stateOf(sourceChatId);
      if (!source) return;
      const selections = Object.entries(source.branchSelections).flatMap(([parentId, childId]) => {
        // A selection is kept only if both of its ends were copied.
        const pair = [newIds.get(parentId), newIds.get(childId)];
        return pair.every(Boolean) ? [pair] : [];
      });
      chats.patchState(targetChatId, { branchSelections: Object.fromEntries(selections) });
    },

    storeClonedMessages: async (chatId) => {
      const projectPath = chats.get().getSessionProject(chatId);
      const messages = chats.messagesOf(chatId) ?? [];
      const { getConversationHistory, commitConversationHistory } = hostAPI();
      if (!projectPath || messages.length === 0 || !getConversationHistory || !commitConversationHistory)
        return;
      await ensureChatExists(projectPath, chatId);
      const { revision } = await getConversationHistory(projectPath, chatId);
      const path = computeActiveBranchPath(messages, chats.stateOf(chatId)?.branchSelections);
      // Passes the revision that was read just before, so the commit is based on the host's
      // current history. The host's answer then replaces the window's copy.
      const stored = await commitConversationHistory(projectPath, chatId, messages, path, revision);
      chats.get().acceptConversationSnapshot(chatId, stored);
    },
  };
}
