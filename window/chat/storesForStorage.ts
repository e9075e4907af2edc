import type { StoresOnStorage } from "./needs";
import { getChatRegistryStore } from "./registry/chatRegistry";
import { chatStore } from "./store/chatStore";

export const storesForStorage: StoresOnStorage = {
  setSessionProject: (chatId, projectPath) => chatStore.getState().setSessionProject(chatId, projectPath),
  purgeSession: (chatId) => chatStore.getState().purgeSession(chatId),
  getMainModelPreset: (chatId) => chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset ?? null,
  upsertChatRecord: (projectPath, record) =>
    getChatRegistryStore(projectPath).getState().upsertChats([record]),
};
