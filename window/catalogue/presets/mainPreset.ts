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
  /** what a turn runs with now */
  effectivePreset: ModelPreset | null;
  /** what the chat has chosen */
  intendedPreset: ModelPreset | null;
  isUnavailable: boolean;
  fallbackDisplayName: string | null;
  unavailabilityReason: UnavailabilityReason | null;
}

/** An installed model that its provider doesn't list, because the engine isn't running. */
const isWaitingForEngine = (preset: ModelPreset, provider: ModelProvider | undefined): boolean =>
  provider !== undefined &&
  !provider.models.some(({ id }) => id === preset.model_id) &&
  isLocalProvider(provider) &&
  isInstalledLocalModel(preset);

/** A chat's model as it can run now. A chosen model that can't run stays chosen. */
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
  // A local model is never replaced: its server may be back in a moment, and another model hasn't read the chat.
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

/** The model of a new chat: the user's default while its provider has it, else the best there is. */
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
