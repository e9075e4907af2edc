/*
 * Implements `StoresOnStorage` with the chat store and each project's chat registry, looking up
 * the current state on every call instead of keeping a snapshot.
 */
import type { StoresOnStorage } from "./needs";
import { getChatRegistryStore } from "./registry/chatRegistry";
import { chatStore } from "./store/chatStore";

export const storesForStorage: StoresOnStorage = {
  setSessionProject: (chatId, projectPath) => chatStore.getState().setSessionProject(chatId, projectPath),
  purgeSession: (chatId) => chatStore.getState().purgeSession(chatId),
  getChatState: (chatId) => chatStore.getState().getChatStateBySession(chatId),
  upsertChatRecord: (projectPath, record) =>
    getChatRegistryStore(projectPath).getState().upsertChats([record]),
};
