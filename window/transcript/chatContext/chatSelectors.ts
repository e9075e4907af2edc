import type { ChatMessage, PermissionMode } from "../../../contract";
import { type ChatSessionState, DEFAULT_CHAT_STATE, isEphemeralChat, useChatStore } from "../../chat";
import { useShownChatId } from "./chatId";

/** Hooks that read the enclosing chat, or the active chat outside a chat view. */

const NO_MESSAGES: ChatMessage[] = [];

export function useSessionMessagesSelector(): ChatMessage[] {
  const chatId = useShownChatId();
  return useChatStore((state) => state._messagesBySession.get(chatId ?? "") ?? NO_MESSAGES);
}

/** Unlike the messages themselves, this doesn't change with every word of a reply. */
export function useIsChatEmpty(): boolean {
  const chatId = useShownChatId();
  return useChatStore((state) => !state._messagesBySession.get(chatId ?? "")?.length);
}

/** Whether the chat is a stored one whose messages aren't loaded yet. */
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

/** One field of a chat's state, or its default if the chat has no state yet. */
export const useChatField = <Name extends keyof ChatSessionState>(
  chatId: string | null,
  name: Name,
): ChatSessionState[Name] =>
  useChatStore((state) => (state._stateBySession.get(chatId ?? "") ?? DEFAULT_CHAT_STATE)[name]);
