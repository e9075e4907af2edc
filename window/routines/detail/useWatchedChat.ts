import { useEffect, useState } from "react";
import { chatStore, endAbandonedReplies, getCurrentTabStoreActions } from "../../chat";
import { getHostErrorMessage } from "../../core";
import { LIVE_POLL_MS } from "../parts/useEvery";

export const isChatOpenAsTab = (chatId: string): boolean =>
  getCurrentTabStoreActions()
    ?.getState()
    .tabs.some(({ id }) => id === chatId) ?? false;

/** In a window that stands in, the run's turn is this page's own, whichever project it shows. */
const isOwn = (chatId: string): boolean =>
  isChatOpenAsTab(chatId) || Boolean(chatStore.getState().getChatStateBySession(chatId)?.turnToken);

type Reading = { isEmpty: boolean; error?: undefined } | { error: string } | null;

/**
 * Has the chat store hold another page's chat, to be looked at: nothing is written back, and no turn is given
 * back. A chat that is open as a tab here is that tab's business. Null until the first read has ended.
 */
export function useWatchedChat(projectPath: string, chatId: string, isLive: boolean): Reading {
  const [reading, setReading] = useState<Reading>(null);

  useEffect(() => {
    const chats = chatStore.getState();
    let isCurrent = true;
    async function read() {
      try {
        const stored = await window.hostAPI.chatGetChatMessages(projectPath, chatId);
        // A run that went down with the host has left its last call as if it still went on.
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
