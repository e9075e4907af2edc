import type { ChatModelConfig, ModelPreset, ModelProvider, ReasoningEffort } from "../../../contract";
import {
  isInstalledLocalModel,
  isLocalPreset,
  resolveMainFromDefaultAndComputed,
  toSelection,
  validateOrFallback,
} from "../../catalogue";
import { keepStoredChoice, useAuthStore, useGlobalStore } from "../../core";
import { hostAPI } from "../hostAPI";
import { isEphemeralChat } from "./ephemeralChats";
import type { ModelConfigs } from "./types";

const saveModelConfigForPath = async (
  projectPath: string,
  chatId: string,
  config: ChatModelConfig,
): Promise<boolean> =>
  isEphemeralChat(projectPath, chatId) ||
  Boolean(await hostAPI().chatSaveModelConfig?.(projectPath, chatId, config));

/** Stores a chat's main model and its reasoning effort. */
export const saveModelPresetsToConfigForPath = (
  projectPath: string,
  chatId: string,
  preset: ModelPreset | null,
): Promise<boolean> =>
  saveModelConfigForPath(projectPath, chatId, {
    version: 1,
    mainModel: toSelection(preset),
    reasoningEffort: preset?.reasoning_effort,
    mainModelName: preset?.displayName || preset?.name,
    mainModelFile: isInstalledLocalModel(preset) ? preset?.model : undefined,
    isLocal: isLocalPreset(preset, useGlobalStore.getState().providers),
  });

/** Loads the chat's main model, or the default one, and the helper model that all chats share. */
const loadModelPresetsFromConfigForPath: ModelConfigs["loadModelPresetsFromConfigForPath"] = async (
  projectPath,
  chatId,
  providers,
  validationStatuses,
) => {
  const none = { main: null, merge: null };
  if (!projectPath || !chatId) return none;
  try {
    const config = await hostAPI().chatGetModelConfig?.(projectPath, chatId);
    if (!config && providers.length === 0) return none;
    const { defaultMainModelPreset, selectedMergeModelPreset } = useGlobalStore.getState();
    const { unlimitedTier } = useAuthStore.getState();
    return {
      main: config
        ? withReasoningEffort(modelOf(config, providers), config.reasoningEffort)
        : resolveMainFromDefaultAndComputed(
            defaultMainModelPreset,
            providers,
            validationStatuses,
            unlimitedTier,
          ),
      merge: validateOrFallback(selectedMergeModelPreset, providers, validationStatuses, "merge").preset,
    };
  } catch {
    return none;
  }
};

/**
 * The chat's own model. If its provider no longer lists it, a stand-in keeps the chat from going on with another model
 * unnoticed. Only its id is known then, and what was stored with the chat.
 */
function modelOf(
  { mainModel, mainModelName, mainModelFile, isLocal }: ChatModelConfig,
  providers: readonly ModelProvider[],
): ModelPreset | null {
  const preset = keepStoredChoice(mainModel, providers);
  if (!preset || !mainModelName || preset.displayName !== preset.model_id) return preset;
  const named = { ...preset, displayName: mainModelName, model: mainModelFile ?? preset.model };
  if (providers.some(({ id }) => id === preset.provider_id)) return named;
  // The address of a deleted server is unknown, but a local model must still count as one: no other replaces it.
  return { ...named, provider: "", apiEndpoint: isLocal ? "http://localhost" : "" };
}

const withReasoningEffort = (preset: ModelPreset | null, effort: string | null | undefined) =>
  preset && effort ? { ...preset, reasoning_effort: effort as ReasoningEffort } : preset;

export const modelConfigs: ModelConfigs = {
  saveModelConfigForPath,
  saveModelPresetsToConfigForPath,
  loadModelPresetsFromConfigForPath,
};
