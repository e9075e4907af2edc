import type { ModelPreset, ModelProvider } from "../../../contract";
import type { KeyValidationStates } from "../keyValidation";
import {
  isInstalledLocalModel,
  type LocalEngineOption,
  localEngineUnavailabilityReason,
  localModelDirName,
} from "../localModels";
import { isLocalPreset, isLocalProvider } from "../providers";
import { toPreset } from "./buildPreset";
import { getDisplayName } from "./displayNames";
import { selectMainFallbackPreservingLocality } from "./localityFallback";
import { effortInForce } from "./reasoningEffort";
import { mergePresetWithProvider, refreshPresetFromCatalog, repairPresetModelId } from "./refreshPreset";
import type { UnavailabilityReason } from "./unavailability";
import { isProviderValid } from "./usableProviders";

export interface EffectiveMainPreset {
  /** the model that a turn uses now */
  effectivePreset: ModelPreset | null;
  /** the model that was chosen for the chat */
  intendedPreset: ModelPreset | null;
  isUnavailable: boolean;
  fallbackDisplayName: string | null;
  unavailabilityReason: UnavailabilityReason | null;
}

/** Whether the model is installed but not listed, because the local engine isn't running. */
const isWaitingForEngine = (preset: ModelPreset, provider: ModelProvider | undefined): boolean =>
  provider !== undefined &&
  !provider.models.some(({ id }) => id === preset.model_id) &&
  isLocalProvider(provider) &&
  isInstalledLocalModel(preset);

/** Finds the model that a chat can use now. The chosen model stays chosen even if it's unavailable. */
export function resolveEffectiveMainPreset(
  preset: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  options: LocalEngineOption = {},
): EffectiveMainPreset {
  const intended = repairPresetModelId(preset, providers) ?? preset ?? null;
  const available = {
    effectivePreset: null,
    intendedPreset: intended,
    isUnavailable: false,
    fallbackDisplayName: null,
    unavailabilityReason: null,
  };
  if (!intended) return available;
  const provider = providers.find(({ id }) => id === intended.provider_id);
  if (isWaitingForEngine(intended, provider))
    return {
      ...available,
      effectivePreset: intended,
      isUnavailable: true,
      unavailabilityReason: localEngineUnavailabilityReason(localModelDirName(intended), options),
    };
  const model = provider?.models.find(({ id }) => id === intended.model_id);
  if (provider && model && isProviderValid(states, provider)) {
    const preset = mergePresetWithProvider(providers, refreshPresetFromCatalog(providers, intended));
    const reasoning_effort = model.supportsReasoningEffort
      ? effortInForce(model, preset.reasoning_effort)
      : preset.reasoning_effort;
    return { ...available, effectivePreset: { ...preset, reasoning_effort } };
  }
  // Local models aren't replaced: the server may soon be back, and another model would have to process the whole chat
  // again.
  const fallback = isLocalPreset(intended, providers)
    ? null
    : selectMainFallbackPreservingLocality(intended, providers, states).preset;
  return {
    effectivePreset: resolveEffectiveMainPreset(fallback, providers, states).effectivePreset,
    intendedPreset: intended,
    isUnavailable: true,
    fallbackDisplayName: fallback && getDisplayName(fallback, providers),
    unavailabilityReason: !provider ? "provider_not_found" : model ? "api_key_removed" : "model_not_found",
  };
}

/** The model for a new chat: the user's default if its provider still offers it, else the best available one. */
export function resolveMainFromDefaultAndComputed(
  preset: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  tier?: string | null,
): ModelPreset | null {
  if (preset) {
    const provider = providers.find(({ id }) => id === preset.provider_id);
    if (isWaitingForEngine(preset, provider)) return preset;
    const isListed = provider?.models.some(({ id }) => id === preset.model_id);
    const fresh = isListed ? toPreset(preset, providers) : null;
    if (fresh)
      return preset.reasoning_effort ? { ...fresh, reasoning_effort: preset.reasoning_effort } : fresh;
  }
  return selectMainFallbackPreservingLocality(preset, providers, states, tier).preset;
}
