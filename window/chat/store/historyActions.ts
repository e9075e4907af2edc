import type { ConversationSnapshot, ResponseContentItem } from "../../../contract";
import { attemptStep } from "../attempt";
import { withSharedResults } from "../history/sharedResults";
import { copySharing } from "../history/values";
import { selectionsOfPath } from "../messages/branches";
import { isUserMessage } from "../messages/messageKinds";
import { findMessage, positionOf } from "../messages/messageList";
import { needs } from "../needs";
import { chatPersistence } from "../persistence/chatPersistence";
import type { StoreParts } from "./parts";

export interface HistoryActions {
  /** accepts the host's copy of the chat, unless the window has a newer one */
  acceptConversationSnapshot(sessionId: string, snapshot: ConversationSnapshot): void;
  replaceAssistantResponseContent(
    sessionId: string,
    messageId: string,
    segments: ResponseContentItem[],
  ): Promise<void>;
  /** deletes the message and all that are stored after it; returns false if it isn't found or can't be deleted */
  clearHistorySinceMessage(sessionId: string, messageId: string): Promise<boolean>;
}

export function createHistoryActions({ chats, history }: StoreParts): HistoryActions {
  return {
    acceptConversationSnapshot: (sessionId, snapshot) => {
      if ((chats.stateOf(sessionId)?.historyRevision ?? -1) > snapshot.revision) return;
      const { getSessionProject, updateChatState, setMessages } = chats.get();
      updateChatState(
        {
          activeBranchPath: snapshot.activeBranchPath,
          branchSelections: selectionsOfPath(snapshot.activeBranchPath),
          historyRevision: snapshot.revision,
        },
        sessionId,
      );
      const projectPath = getSessionProject(sessionId);
      if (projectPath) history.acknowledger(projectPath, sessionId)(snapshot);
      const held = chats.messagesOf(sessionId);
      const messages = snapshot.messages.map((message) => {
        const own = findMessage(held, message.id);
        return own ? copySharing(message, own) : withSharedResults(message);
      });
      setMessages(sessionId, messages);
    },

    replaceAssistantResponseContent: async (sessionId, messageId, responseContent) => {
      const builder = history.mutationBuilder(sessionId, [messageId]);
      const message = chats.findMessage(sessionId, messageId);
      if (!message || isUserMessage(message) || !("responseContent" in message.messageData)) return;
      chats.replaceMessage(sessionId, {
        ...message,
        messageData: { ...message.messageData, responseContent },
      });
      await history.upsertMessage(sessionId, messageId, builder, true);
    },

    clearHistorySinceMessage: async (sessionId, messageId) => {
      const builder = history.mutationBuilder(sessionId);
      const pathBefore = chats.stateOf(sessionId)?.activeBranchPath ?? [];
      const messages = chats.messagesOf(sessionId) ?? [];
      const position = positionOf(messages, messageId);
      if (position < 0) return false;
      const kept = messages.slice(0, position);
      const removed = messages.slice(position);

      void attemptStep(() => {
        for (const message of removed)
          if (isUserMessage(message))
            for (const { mediaRef } of message.messageData.fileAttachments ?? [])
              if (mediaRef) needs.releaseMediaObjectUrl(mediaRef);
      }, "clearHistorySinceMessage: failed to revoke preview URLs for deleted messages");
      chats.install(sessionId, { messages: kept });

      const projectPath = chats.get().getSessionProject(sessionId);
      if (!projectPath) return true;
      try {
        if (!builder) {
          await chatPersistence.saveMessagesForPath(projectPath, sessionId, kept, { immediate: true });
          return true;
        }
        const removedIds = removed.map(({ id }) => id);
        const pathAfter = pathBefore.filter((id) => !removedIds.includes(id));
        const change = builder([], {
          deletedMessageIds: removedIds,
          activePath: { before: pathBefore, after: pathAfter },
        });
        await chatPersistence.saveActiveBranchPathForPath(projectPath, sessionId, kept, pathAfter, change);
        chats.get().updateActiveBranchPath(sessionId, pathAfter);
        return true;
      } catch {
        return false;
      }
    },
  };
}
