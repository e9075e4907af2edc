import { useMemo } from "react";
import { type ModelPreset, VIDEO_PROVIDER_ID } from "../../../contract";
import {
  type EffectiveMainPreset,
  localizeModelDisplayName,
  resolveEffectiveMainPreset,
  resolveMainFromDefaultAndComputed,
} from "../../catalogue";
import { chatStore, useChatStore } from "../../chat";
import {
  applyMediaRejections,
  getActiveMergePreset,
  useApiKeyValidationStatus,
  useAuthStore,
  useGlobalStore,
  useProviders,
  withUnsupportedMedia,
} from "../../core";
import { useLocalEngineStore, withInstalledModel } from "../../models";

/** The models for a chat's next turn. */
export interface ChatModels extends Omit<EffectiveMainPreset, "fallbackDisplayName"> {
  /** the effective model, without the kinds of media that can't be sent to it or that it has refused before */
  mediaPreset: ModelPreset | null;
  /** the model for side tasks such as summaries */
  mergePreset: ModelPreset | null;
}

export function readChatModels(chatId: string): ChatModels {
  const { providers, apiKeyValidationStatus, defaultMainModelPreset, mediaRejections } =
    useGlobalStore.getState();
  const chosen = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  const { unlimitedTier } = useAuthStore.getState();
  // A chat without a model of its own uses the default, or else the best one available. If there is none, the
  // default stays, and the user gets a notice.
  const { engine: localEngine, installed } = useLocalEngineStore.getState();
  const main = resolveEffectiveMainPreset(
    withInstalledModel(
      chosen ??
        resolveMainFromDefaultAndComputed(
          defaultMainModelPreset,
          providers,
          apiKeyValidationStatus,
          unlimitedTier,
        ) ??
        defaultMainModelPreset,
    ),
    providers,
    apiKeyValidationStatus,
    { localEngine, installed },
  );
  const { effectivePreset } = main;
  return {
    ...main,
    mediaPreset:
      effectivePreset &&
      withUnsupportedMedia(
        applyMediaRejections(effectivePreset, mediaRejections),
        effectivePreset.provider_id === VIDEO_PROVIDER_ID ? [] : ["video"],
      ),
    mergePreset: getActiveMergePreset(),
  };
}

export function useChatModels(chatId: string): ChatModels {
  const changes = [
    useProviders(),
    useApiKeyValidationStatus(),
    useGlobalStore((state) => state.defaultMainModelPreset),
    useGlobalStore((state) => state.selectedMergeModelPreset),
    useGlobalStore((state) => state.mediaRejections),
    useAuthStore((state) => state.unlimitedTier),
    useLocalEngineStore((state) => state.engine),
    useLocalEngineStore((state) => state.installed),
    useChatStore((state) => state._stateBySession.get(chatId)?.mainModelPreset),
  ];
  return useMemo(() => readChatModels(chatId), [chatId, ...changes]);
}

/** Whether the chat can't send until its local model's engine is running. */
export const isWaitingForLocalEngine = ({ unavailabilityReason }: ChatModels): boolean =>
  unavailabilityReason === "local_engine_stopped" ||
  unavailabilityReason === "local_engine_starting" ||
  unavailabilityReason === "local_model_uninstalled";

/** The model's name in messages to the user, or nothing if it has no name. */
export const modelLabel = (preset: ModelPreset | null): string =>
  localizeModelDisplayName(preset?.displayName || preset?.name || preset?.model);
