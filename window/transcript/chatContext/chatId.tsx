import { createContext, type ReactNode, useContext, useMemo } from "react";
import { useChatStore } from "../../chat";
import { usePaneLayoutStore } from "../../core";

interface ChatPlace {
  chatId: string;
  paneId?: string;
}

const ChatPlaceContext = createContext<ChatPlace | null>(null);

/** Tells the views inside it which chat they belong to, so that several panes can show different chats. */
export function ChatIdProvider({ chatId, paneId, children }: ChatPlace & { children: ReactNode }) {
  const place = useMemo(() => ({ chatId, paneId }), [chatId, paneId]);
  return <ChatPlaceContext value={place}>{children}</ChatPlaceContext>;
}

/** The id of the enclosing chat, or null outside a chat view. */
export const useChatId = (): string | null => useContext(ChatPlaceContext)?.chatId ?? null;

/** The id of the enclosing chat, or of the active chat outside a chat view. */
export function useShownChatId(): string | null {
  const chatId = useChatId();
  const activeId = useChatStore((state) => (chatId ? null : state._activeSessionId));
  return chatId ?? activeId;
}

export function useIsActivePane(): boolean {
  const paneId = useContext(ChatPlaceContext)?.paneId;
  return usePaneLayoutStore(({ activePaneId }) => !paneId || paneId === activePaneId);
}

/** Whether the chat can only be read. The user's messages then have no buttons to edit or resend them. */
export const SubagentTabContext = createContext(false);
