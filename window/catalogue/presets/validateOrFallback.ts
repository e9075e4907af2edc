import { isChatModel, type ModelPreset, type ModelProvider, type ModelSelection } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import type { KeyValidationStates } from "../keyValidation";
import {
  isInstalledLocalModel,
  type LocalEngineOption,
  localEngineUnavailabilityReason,
  localModelDirName,
} from "../localModels";
import { isLocalProvider } from "../providers";
import { toPreset } from "./buildPreset";
import { selectDefaultMergeModel, selectDefaultModel } from "./defaultModel";
import {
  selectMainFallbackPreservingLocality,
  selectMergeFallbackPreservingLocality,
} from "./localityFallback";
import { mergePresetWithProvider, repairPresetModelId } from "./refreshPreset";
import type { UnavailabilityReason } from "./unavailability";
import { isProviderValid } from "./usableProviders";

/** "main" is the model of chats; "merge" is the helper model. */
export type ModelType = "main" | "merge";

export interface PresetValidation {
  preset: ModelPreset | null;
  usedFallback: boolean;
  reason?: UnavailabilityReason | "no_saved_selection";
}

/** Completes a saved model for calls, or finds a replacement if it can't be used any more. */
export function validateOrFallback(
  saved: ModelPreset | ModelSelection | null | undefined,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  type: ModelType = "main",
  tier?: string | null,
  options: LocalEngineOption = {},
): PresetValidation {
  const repaired = repairPresetModelId(saved, providers);
  if (repaired) {
    logger.info(LogCategory.RENDERER, "[ModelPreset] local model found again as {}", repaired.model_id);
    return validateOrFallback(repaired, providers, states, type, tier, options);
  }
  if (!saved) {
    const choice =
      type === "main"
        ? selectDefaultModel(providers, states, tier)
        : selectDefaultMergeModel(providers, states);
    return { preset: choice.preset, usedFallback: true, reason: "no_saved_selection" };
  }

  const isFull = isFullPreset(saved);
  const preset = isFull ? saved : toPreset(saved, providers);
  const provider = providers.find(({ id }) => id === saved.provider_id);
  const model = provider?.models.find(({ id }) => id === saved.model_id);
  const isValid = provider !== undefined && isProviderValid(states, provider);
  const canChat = type === "main" || !model || isChatModel(model);
  // The placeholder for a model of the hosted service isn't in the provider's list yet, so `model` may be undefined.
  if (preset && isValid && canChat && (model || !isFull))
    return { preset: mergePresetWithProvider(providers, preset), usedFallback: false };

  if (isFull && provider && !model && isLocalProvider(provider) && isInstalledLocalModel(saved)) {
    const reason = localEngineUnavailabilityReason(localModelDirName(saved), options);
    return { preset: saved, usedFallback: false, reason };
  }

  const reason = reasonOf({
    hasProvider: provider !== undefined || !isFull,
    hasModel: Boolean(isFull ? model : preset),
    isValid,
  });
  logger.warn(
    LogCategory.RENDERER,
    "[ModelPreset] saved {} model {} of provider {} can't be used: {}",
    type,
    saved.model_id,
    saved.provider_id,
    reason,
  );
  return { preset: fallbackFor(preset ?? saved, providers, states, type, tier), usedFallback: true, reason };
}

const isFullPreset = (saved: ModelPreset | ModelSelection): saved is ModelPreset =>
  "name" in saved && Boolean(saved.name);

function reasonOf(found: {
  hasProvider: boolean;
  hasModel: boolean;
  isValid: boolean;
}): UnavailabilityReason {
  if (!found.hasProvider) return "provider_not_found";
  if (!found.hasModel) return "model_not_found";
  return found.isValid ? "not_chat_model" : "api_key_removed";
}

function fallbackFor(
  saved: Partial<ModelPreset>,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  type: ModelType,
  tier: string | null | undefined,
): ModelPreset | null {
  if (type === "main") return selectMainFallbackPreservingLocality(saved, providers, states, tier).preset;
  const { preset } = selectMergeFallbackPreservingLocality(saved, providers, states);
  return preset && saved.reasoning_effort ? { ...preset, reasoning_effort: saved.reasoning_effort } : preset;
}
