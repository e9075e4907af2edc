import type { ChatMessage } from "../../../contract";
import { findMessage, replaceMessages } from "../messages/messageList";
import { type ChatSessionState, createChatState } from "./chatState";
import type { ChatStore } from "./types";

/** Functions with which the store's actions read and change its chats. */
export interface ChatAccess {
  get(): ChatStore;
  /** sets fields of the store; call it without `fields` after changing one of the store's maps in place */
  publish(fields?: Partial<ChatStore>): void;
  isActive(sessionId: string): boolean;
  messagesOf(sessionId: string): ChatMessage[] | undefined;
  stateOf(sessionId: string): ChatSessionState | undefined;
  install(sessionId: string, change: { messages?: ChatMessage[]; state?: ChatSessionState }): void;
  /** changes fields of the chat's state, or of a new default state if the chat has none */
  patchState(sessionId: string, patch: Partial<ChatSessionState>): void;
  /** replaces the message with the same id; all others stay the same objects */
  replaceMessage(sessionId: string, message: ChatMessage): void;
  findMessage(sessionId: string, messageId: string | null | undefined): ChatMessage | undefined;
}

export function createAccess(get: () => ChatStore, set: (fields: Partial<ChatStore>) => void): ChatAccess {
  const access: ChatAccess = {
    get,
    publish: (fields = {}) => set(fields),
    isActive: (sessionId) => get()._activeSessionId === sessionId,
    messagesOf: (sessionId) => get()._messagesBySession.get(sessionId),
    stateOf: (sessionId) => get()._stateBySession.get(sessionId),
    install: (sessionId, { messages, state }) => {
      if (messages) get()._messagesBySession.set(sessionId, messages);
      if (state) get()._stateBySession.set(sessionId, state);
      set(
        access.isActive(sessionId)
          ? { ...(messages && { chatMessages: messages }), ...(state && { chatState: state }) }
          : {},
      );
    },
    patchState: (sessionId, patch) =>
      access.install(sessionId, { state: { ...(access.stateOf(sessionId) ?? createChatState()), ...patch } }),
    replaceMessage: (sessionId, message) =>
      access.install(sessionId, { messages: replaceMessages(access.messagesOf(sessionId) ?? [], message) }),
    findMessage: (sessionId, messageId) => findMessage(access.messagesOf(sessionId), messageId),
  };
  return access;
}
