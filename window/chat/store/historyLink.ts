import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import {
  type AcknowledgedHistory,
  acknowledgeSnapshot,
  type MutationOptions,
  mutationBuilderFromSnapshot,
} from "../history/buildMutation";
import { HistoryError } from "../history/errors";
import { hostAPI } from "../hostAPI";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import { historyKey } from "../persistence/historyKey";
import { isSameProjectPath } from "../persistence/projectPath";
import type { OnCommitted, WriteOptions } from "../persistence/types";
import type { ChatAccess } from "./access";

/** Created before an action changes messages. Afterwards, it returns the change in the form in which it's stored. */
export type SessionMutationBuilder = (
  changed: readonly ChatMessage[],
  options?: MutationOptions,
) => Required<Pick<WriteOptions, "mutation" | "onCommitted">>;

/** Stores changed messages. Knows which revision of each chat's history the host has. */
export interface HistoryLink {
  acknowledger(projectPath: string, chatId: string): OnCommitted;
  forget(projectPath: string | null, chatId: string): void;
  /**
   * Call this before changing messages. Returns undefined if the chat has no project or the host no
   * revisions, and throws if the chat hasn't been loaded. With `messageIds`, only those messages may change.
   */
  mutationBuilder(sessionId: string, messageIds?: readonly string[]): SessionMutationBuilder | undefined;
  /** stores a message together with other streamed updates, or at once with `immediate` */
  upsertMessage(
    sessionId: string,
    messageId: string,
    builder: SessionMutationBuilder | undefined,
    immediate?: boolean,
  ): Promise<void>;
  /** stores the changed messages at once, or the whole list if the host needs that */
  saveMessages(
    sessionId: string,
    changed: readonly ChatMessage[],
    builder: SessionMutationBuilder | undefined,
    options?: { immediate?: boolean; withPath?: boolean },
  ): Promise<void>;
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

  const link: HistoryLink = {
    acknowledger,
    forget: (projectPath, chatId) => {
      if (!projectPath) return;
      histories.delete(historyKey(projectPath, chatId));
      acknowledgers.delete(historyKey(projectPath, chatId));
    },

    mutationBuilder: (sessionId, messageIds) => {
      const projectPath = projectOf(sessionId);
      if (!projectPath || !hostAPI().commitConversationHistory) return undefined;
      const acknowledged = histories.get(historyKey(projectPath, sessionId));
      if (!acknowledged) throw new Error(HistoryError.NotHydrated);
      const messages = chats.messagesOf(sessionId) ?? [];
      const mayChange = messageIds ? messageIds.flatMap((id) => findMessage(messages, id) ?? []) : messages;
      const build = mutationBuilderFromSnapshot(acknowledged, mayChange);
      return (changed, options) => ({
        mutation: build(messageIds ? changed.filter(({ id }) => messageIds.includes(id)) : changed, options),
        onCommitted: acknowledger(projectPath, sessionId),
      });
    },

    upsertMessage: async (sessionId, messageId, builder, immediate = false) => {
      const projectPath = projectOf(sessionId);
      const message = chats.findMessage(sessionId, messageId);
      if (!projectPath || !message) return;
      await chatPersistence.upsertMessageForPath(projectPath, sessionId, message, {
        immediate,
        ...builder?.([message]),
      });
    },

    saveMessages: async (sessionId, changed, builder, { immediate = false, withPath = false } = {}) => {
      const projectPath = projectOf(sessionId);
      if (!projectPath) return;
      const messages = chats.messagesOf(sessionId) ?? [];
      const selections = chats.stateOf(sessionId)?.branchSelections ?? {};
      if (builder || !withPath || Object.keys(selections).length === 0) {
        const options = { immediate, ...builder?.(changed) };
        return chatPersistence.saveMessagesForPath(projectPath, sessionId, messages, options);
      }
      const path = await chatPersistence.buildActiveBranchPathForPath(projectPath, sessionId, selections);
      await chatPersistence.saveActiveBranchPathForPath(projectPath, sessionId, messages, path);
    },
  };
  return link;
}
