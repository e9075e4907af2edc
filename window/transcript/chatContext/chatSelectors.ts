import type { ChatMessage, PermissionMode } from "../../../contract";
import { type ChatSessionState, DEFAULT_CHAT_STATE, isEphemeralChat, useChatStore } from "../../chat";
import { useShownChatId } from "./chatId";

/** What views read of the enclosing chat, or of the active one outside a chat view. */

const NO_MESSAGES: ChatMessage[] = [];

export function useSessionMessagesSelector(): ChatMessage[] {
  const chatId = useShownChatId();
  return useChatStore((state) => state._messagesBySession.get(chatId ?? "") ?? NO_MESSAGES);
}

/** Whether the chat has no messages, for views that must not be drawn again with every word of a reply. */
export function useIsChatEmpty(): boolean {
  const chatId = useShownChatId();
  return useChatStore((state) => !state._messagesBySession.get(chatId ?? "")?.length);
}

/** Whether the chat is a stored one whose messages may still come. */
export function useIsChatLoading(): boolean {
  const chatId = useShownChatId();
  return useChatStore((state) => {
    const project = state.getSessionProject(chatId);
    if (!chatId || (project && isEphemeralChat(project, chatId))) return false;
    return !state._stateBySession.get(chatId)?._messagesLoaded;
  });
}

export const useSessionIsGeneratingSelector = (): boolean => useChatField(useShownChatId(), "isGenerating");

export function useSessionPermissionModeSelector(fallback: PermissionMode): PermissionMode {
  return useChatField(useShownChatId(), "permissionMode") ?? fallback;
}

/** One field of a chat's state; a chat without a state has the default one. */
export const useChatField = <Name extends keyof ChatSessionState>(
  chatId: string | null,
  name: Name,
): ChatSessionState[Name] =>
  useChatStore((state) => (state._stateBySession.get(chatId ?? "") ?? DEFAULT_CHAT_STATE)[name]);
