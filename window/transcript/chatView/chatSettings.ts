import { chatStore } from "../../chat";
import { needs } from "../needs";

/** The tab of the settings on which models are connected. */
const MODELS_TAB = "llm_providers";

export function openModelSettings(chatId: string): void {
  needs.showSettingsTab(MODELS_TAB);
  chatStore.getState().updateChatState({ isSettingsOpen: true }, chatId);
}

export const closeChatSettings = (chatId: string): void =>
  chatStore.getState().updateChatState({ isSettingsOpen: false }, chatId);
