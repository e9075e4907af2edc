/*
 * Changes a chat's messages in the window and keeps them in step with the host. A snapshot from
 * the host sets the state, is acknowledged as the base for later mutations, and then supplies the
 * messages. The two local edits run the other way: they call `beginChange`, which throws if no
 * snapshot was acknowledged for the chat, then change the store, then save through the object they
 * got.
 */
import type { ConversationSnapshot, ResponseContentItem } from "../../../contract";
import { withSharedResults } from "../history/sharedResults";
import { copySharing } from "../history/values";
import { selectionsOfPath } from "../messages/branches";
import { releaseMediaObjectUrl } from "../messages/mediaObjectUrls";
import { isUserMessage } from "../messages/messageKinds";
import { findMessage, positionOf } from "../messages/messageList";
import type { StoreParts } from "./parts";

export interface HistoryActions {
  /** accepts the host's copy of the chat, unless the window has a newer one */
  acceptConversationSnapshot(sessionId: string, snapshot: ConversationSnapshot): void;
  /**
   * Does nothing if the message is missing, is a user message or has no `responseContent`. Rejects
   * if the save does.
   */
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
      // An unknown revision counts as -1, so a first snapshot gets through. Equal revisions pass
      // too: with 5 held, 5 is applied and 4 is dropped.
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
      // `beginChange` builds mutations from what is recorded here. Without a project nothing is
      // recorded, and `beginChange` would throw.
      if (projectPath) history.acknowledger(projectPath, sessionId)(snapshot);
      const held = chats.messagesOf(sessionId);
      // The list takes its members and order from the snapshot. Held messages serve only as
      // partners, matched by id.
      const messages = snapshot.messages.map((message) => {
        const own = findMessage(held, message.id);
        return own ? copySharing(message, own) : withSharedResults(message);
      });
      setMessages(sessionId, messages);
    },

    replaceAssistantResponseContent: async (sessionId, messageId, responseContent) => {
      // Must precede the replacement, because it captures the messages as they are now.
      const change = history.beginChange(sessionId, [messageId]);
      const message = chats.findMessage(sessionId, messageId);
      if (!message || isUserMessage(message) || !("responseContent" in message.messageData)) return;
      const changed = { ...message, messageData: { ...message.messageData, responseContent } };
      chats.replaceMessage(sessionId, changed);
      await change.save([changed]);
    },

    clearHistorySinceMessage: async (sessionId, messageId) => {
      const change = history.beginChange(sessionId);
      const pathBefore = chats.stateOf(sessionId)?.activeBranchPath ?? [];
      const messages = chats.messagesOf(sessionId) ?? [];
      const position = positionOf(messages, messageId);
      // Nothing has been changed or released yet, so leaving here has no effect on the chat.
      if (position < 0) return false;
      const kept = messages.slice(0, position);
      const removed = messages.slice(position);

      for (const message of removed)
        if (isUserMessage(message))
          for (const { mediaRef } of message.messageData.fileAttachments ?? [])
            if (mediaRef) releaseMediaObjectUrl(mediaRef);
      chats.install(sessionId, { messages: kept });

      const removedIds = removed.map(({ id }) => id);
      // Path a, b, c with b and c removed becomes a. Removed ids that aren't on the path don't
      // matter.
      const pathAfter = pathBefore.filter((id) => !removedIds.includes(id));
      try {
        await change.save([], {
          deletedMessageIds: removedIds,
          activePath: { before: pathBefore, after: pathAfter },
        });
        // Runs only after the save has succeeded, so a failed save leaves the path alone.
        chats.get().updateActiveBranchPath(sessionId, pathAfter);
        return true;
      } catch {
        // Only a failed save or path update ends here. An error from `beginChange` lies outside
        // the `try` and rejects.
        return false;
      }
    },
  };
}
