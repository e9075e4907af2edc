import type { ModelPreset } from "../../../contract";
import { refreshPresetFromCatalog } from "../../catalogue";
import { chatStore } from "../../chat";
import { useGlobalStore } from "../../core";
import type { AgentContext } from "./types";

/** The chat's own model, with the details that its provider lists now. Null if the user has deleted the provider. */
export function getChatModel(chatId: string): ModelPreset | null {
  const preset = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  const { providers } = useGlobalStore.getState();
  return preset && providers.some(({ id }) => id === preset.provider_id)
    ? refreshPresetFromCatalog(providers, preset)
    : null;
}

/** The model that an agent of the chat uses. */
export const selectModel = ({ sessionId, modelPresets }: AgentContext): ModelPreset | null =>
  getChatModel(sessionId) ?? modelPresets.large ?? modelPresets.custom;
