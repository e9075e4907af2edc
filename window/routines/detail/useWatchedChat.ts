import { useEffect, useState } from "react";
import { chatStore, endAbandonedReplies, getCurrentTabStoreActions } from "../../chat";
import { getHostErrorMessage } from "../../core";
import { LIVE_POLL_MS } from "../parts/useEvery";

export const isChatOpenAsTab = (chatId: string): boolean =>
  getCurrentTabStoreActions()
    ?.getState()
    .tabs.some(({ id }) => id === chatId) ?? false;

/**
 * Whether the chat belongs to this page: it's open as a tab, or its turn runs here, because the host sometimes runs a
 * routine in a normal window.
 */
const isOwn = (chatId: string): boolean =>
  isChatOpenAsTab(chatId) || Boolean(chatStore.getState().getChatStateBySession(chatId)?.turnToken);

export type Reading = { isEmpty: boolean; error?: undefined } | { error: string } | null;

/**
 * Loads a chat of another page into the chat store, only to show it: nothing is saved, and the chat's turn isn't ended
 * in the host. A chat that is open as a tab here is left to its tab. Returns null until the chat has been read.
 */
export function useWatchedChat(projectPath: string, chatId: string, isLive: boolean): Reading {
  const [reading, setReading] = useState<Reading>(null);

  useEffect(() => {
    const chats = chatStore.getState();
    let isCurrent = true;
    async function read() {
      try {
        const stored = await window.hostAPI.chatGetChatMessages(projectPath, chatId);
        // If the host crashed during the run, the last tool call is stored as still running. This marks it as ended.
        const messages = await endAbandonedReplies(projectPath, chatId, stored);
        if (!isCurrent) return;
        if (isOwn(chatId)) await chats.ensureSessionHydrated(chatId);
        else {
          chats.ensureSessionInitialized(chatId);
          chats.setMessages(chatId, messages);
          chats.updateChatState({ isGenerating: isLive }, chatId);
        }
        setReading({ isEmpty: messages.length === 0 });
      } catch (error) {
        if (isCurrent) setReading({ error: getHostErrorMessage(error) });
      }
    }
    void read();
    const timer = isLive ? setInterval(read, LIVE_POLL_MS) : undefined;
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [projectPath, chatId, isLive]);

  useEffect(
    () => () => {
      const chats = chatStore.getState();
      if (isOwn(chatId)) return;
      chats.endTurn(chatId, null);
      chats.dropSessionMessages(chatId);
    },
    [chatId],
  );

  return reading;
}
