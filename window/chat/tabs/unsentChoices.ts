import type { ChatSessionState } from "../store/chatState";
import { chatStore } from "../store/chatStore";

/**
 * Settings of chats that were closed before anything was sent in them. The host deletes such chats, but the
 * user can reopen them.
 */
const choices = new Map<string, Partial<ChatSessionState>>();

export function keepChoices(chatId: string): void {
  const state = chatStore.getState().getChatStateBySession(chatId);
  if (!state) return;
  const { mainModelPreset, mergeModelPreset, selectedPaths, permissionMode } = state;
  const models = mainModelPreset && { mainModelPreset, mergeModelPreset };
  choices.set(chatId, { ...models, selectedPaths, permissionMode });
}

export function restoreChoices(chatId: string): void {
  const { ensureSessionInitialized, updateChatState } = chatStore.getState();
  ensureSessionInitialized(chatId);
  updateChatState(choices.get(chatId) ?? {}, chatId);
  choices.delete(chatId);
}
