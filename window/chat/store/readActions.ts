import type { ChatMessage } from "../../../contract";
import { copyMessage } from "../messages/copyMessage";
import { isCompactMessage } from "../messages/messageKinds";
import { getUserMessageText } from "../messages/userMessageText";
import type { ChatAccess } from "./access";
import type { ChatSessionState } from "./chatState";

/** Returned objects belong to the store and must not be changed, unless a comment calls them copies. */
export interface ReadActions {
  getActiveSessionId(): string | null;
  getChatStateBySession(sessionId: string): ChatSessionState | null;
  getBranchSelections(sessionId: string): Record<string, string> | undefined;
  getMessage(sessionId: string, messageId: string): ChatMessage | null;
  /** copies of all messages in all branches */
  getMessages(sessionId: string): ChatMessage[];
  /** whether this is the last stored message, not counting summaries */
  isMessageLatest(sessionId: string, messageId: string): boolean;
  getUserMessageText(message: ChatMessage, variantKey?: string): string;
}

export function createReadActions(chats: ChatAccess): ReadActions {
  const reviewsAsChat = new WeakMap<ChatSessionState, ChatSessionState>();

  /** returns the same copy for the same state, so that views don't redraw unnecessarily */
  function withoutReview(state: ChatSessionState): ChatSessionState {
    if (state.viewMode !== "review") return state;
    const copy = reviewsAsChat.get(state) ?? { ...state, viewMode: "chat" };
    reviewsAsChat.set(state, copy);
    return copy;
  }

  return {
    getActiveSessionId: () => chats.get()._activeSessionId,
    getChatStateBySession: (sessionId) => {
      const state = chats.stateOf(sessionId);
      return state ? withoutReview(state) : null;
    },
    getBranchSelections: (sessionId) => chats.stateOf(sessionId)?.branchSelections,
    getMessage: (sessionId, messageId) => chats.findMessage(sessionId, messageId) ?? null,
    getMessages: (sessionId) => (chats.messagesOf(sessionId) ?? []).map(copyMessage),
    isMessageLatest: (sessionId, messageId) =>
      chats.messagesOf(sessionId)?.findLast((message) => !isCompactMessage(message))?.id === messageId,
    getUserMessageText,
  };
}
