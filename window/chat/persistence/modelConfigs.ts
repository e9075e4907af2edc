import type { ChatModelConfig, ModelPreset, ReasoningEffort } from "../../../contract";
import {
  isInstalledLocalModel,
  isLocalPreset,
  resolveMainFromDefaultAndComputed,
  toSelection,
  validateOrFallback,
} from "../../catalogue";
import { resolveStoredPreset, useAuthStore, useGlobalStore } from "../../core";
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
        ? withReasoningEffort(
            withNames(resolveStoredPreset(config.mainModel, providers), config),
            config.reasoningEffort,
          )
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

/** For a model that is no longer listed, only the id is known, so the name stored with the chat is used. */
const withNames = (preset: ModelPreset | null, { mainModelName, mainModelFile }: ChatModelConfig) =>
  preset && mainModelName && preset.displayName === preset.model_id
    ? { ...preset, displayName: mainModelName, model: mainModelFile ?? preset.model }
    : preset;

const withReasoningEffort = (preset: ModelPreset | null, effort: string | null | undefined) =>
  preset && effort ? { ...preset, reasoning_effort: effort as ReasoningEffort } : preset;

export const modelConfigs: ModelConfigs = {
  saveModelConfigForPath,
  saveModelPresetsToConfigForPath,
  loadModelPresetsFromConfigForPath,
};
