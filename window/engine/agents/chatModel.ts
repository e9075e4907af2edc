import type { ModelPreset } from "../../../contract";
import { refreshPresetFromCatalog } from "../../catalogue";
import { chatStore } from "../../chat";
import { useGlobalStore } from "../../core";
import type { AgentContext } from "./types";

/** The chat's own model, with the details that its provider lists now. */
export function getChatModel(chatId: string): ModelPreset | null {
  const preset = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  return preset ? refreshPresetFromCatalog(useGlobalStore.getState().providers, preset) : null;
}

/** The model that an agent of the chat uses. */
export const selectModel = ({ sessionId, modelPresets }: AgentContext): ModelPreset | null =>
  getChatModel(sessionId) ?? modelPresets.large ?? modelPresets.custom;
