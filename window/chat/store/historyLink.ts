import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import {
  type AcknowledgedHistory,
  acknowledgeSnapshot,
  type MutationOptions,
  mutationBuilderFromSnapshot,
} from "../history/buildMutation";
import { HistoryError } from "../history/errors";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import { historyKey } from "../persistence/historyKey";
import { isSameProjectPath } from "../persistence/projectPath";
import type { OnCommitted, StoredChange } from "../persistence/types";
import type { ChatAccess } from "./access";

/** Stores messages that an action changes. It's created before the action changes them. */
interface MessageChange {
  /** stores the changed messages at once */
  save(changed: readonly ChatMessage[], options?: MutationOptions): Promise<void>;
  /** stores the changed messages together with other streamed updates */
  collect(changed: readonly ChatMessage[]): Promise<void>;
}

/** Stores changed messages. Knows which revision of each chat's history the host has. */
export interface HistoryLink {
  acknowledger(projectPath: string, chatId: string): OnCommitted;
  forget(projectPath: string | null, chatId: string): void;
  /**
   * Call this before changing messages. Throws if the chat hasn't been loaded. With `messageIds`, only those messages
   * may change.
   */
  beginChange(sessionId: string, messageIds?: readonly string[]): MessageChange;
}

export function createHistoryLink(chats: ChatAccess): HistoryLink {
  const histories = new Map<string, AcknowledgedHistory>();
  const acknowledgers = new Map<string, OnCommitted>();
  const projectOf = (sessionId: string) => chats.get().getSessionProject(sessionId);

  function acknowledger(projectPath: string, chatId: string): OnCommitted {
    const key = historyKey(projectPath, chatId);
    const acknowledge =
      acknowledgers.get(key) ??
      ((snapshot: ConversationSnapshot) => {
        // the window may have closed the chat before the host confirmed the write
        if (!chats.stateOf(chatId) && !chats.messagesOf(chatId)) return;
        if ((histories.get(key)?.revision ?? -1) > snapshot.revision) return;
        histories.set(key, acknowledgeSnapshot(snapshot));
        const isNew = chats.stateOf(chatId)?.historyRevision !== snapshot.revision;
        if (isNew && isSameProjectPath(projectOf(chatId), projectPath))
          chats.patchState(chatId, { historyRevision: snapshot.revision });
      });
    acknowledgers.set(key, acknowledge);
    return acknowledge;
  }

  return {
    acknowledger,
    forget: (projectPath, chatId) => {
      if (!projectPath) return;
      histories.delete(historyKey(projectPath, chatId));
      acknowledgers.delete(historyKey(projectPath, chatId));
    },

    beginChange: (sessionId, messageIds) => {
      const projectPath = projectOf(sessionId);
      const acknowledged = projectPath && histories.get(historyKey(projectPath, sessionId));
      if (!acknowledged) throw new Error(HistoryError.NotHydrated);
      const messages = chats.messagesOf(sessionId) ?? [];
      const mayChange = messageIds ? messageIds.flatMap((id) => findMessage(messages, id) ?? []) : messages;
      const build = mutationBuilderFromSnapshot(acknowledged, mayChange);
      const describe = (changed: readonly ChatMessage[], options?: MutationOptions): StoredChange => ({
        mutation: build(messageIds ? changed.filter(({ id }) => messageIds.includes(id)) : changed, options),
        onCommitted: acknowledger(projectPath, sessionId),
      });
      return {
        save: async (changed, options) =>
          chatPersistence.saveMessagesForPath(projectPath, sessionId, describe(changed, options)),
        collect: async (changed) =>
          chatPersistence.upsertMessageForPath(projectPath, sessionId, describe(changed)),
      };
    },
  };
}
