import type { ModelPreset, ModelProvider } from "../../../../contract";
import {
  catalogBudgetFields,
  type DefaultModelChoice,
  isLocalPreset,
  type KeyValidationStates,
  mergePresetWithProvider,
  repairPresetModelId,
  resolveSamplingParams,
  selectMainFallbackPreservingLocality,
  selectMergeFallbackPreservingLocality,
} from "../../../catalogue";
import { stripApiKey } from "../../media/mediaCapabilities";
import { isSameValue } from "../isSameValue";
import type { GlobalState } from "../state";

type Providers = readonly ModelProvider[];

interface ResolvedPreset {
  preset: ModelPreset | null;
  usedFallback: boolean;
}

/** The preset with its model's present data, or null when the model is gone. */
export function resolvePresetFromProviders(
  preset: ModelPreset | null,
  providers: Providers,
): ModelPreset | null {
  if (!preset) return null;
  const found = repairPresetModelId(preset, providers) ?? preset;
  const model = providers
    .find(({ id }) => id === found.provider_id)
    ?.models.find(({ id }) => id === found.model_id);
  if (!model) return null;
  const { temperature, top_p, deferSamplingToGateway, ...merged } = mergePresetWithProvider(providers, found);
  return { ...merged, ...resolveSamplingParams(model), ...catalogBudgetFields(model) };
}

function resolvePreset(
  preset: ModelPreset,
  providers: Providers,
  selectFallback: () => DefaultModelChoice,
): ResolvedPreset {
  const resolved = resolvePresetFromProviders(preset, providers);
  if (resolved) return { preset: stripApiKey(resolved), usedFallback: false };
  // A local server lists no models while it isn't running, so the choice stays for when it is.
  if (isLocalPreset(preset, providers)) return { preset, usedFallback: false };
  const fallback = selectFallback().preset;
  return { preset: fallback && stripApiKey(fallback), usedFallback: true };
}

/** The helper model after its provider or the provider list has changed. */
const resolveMergePreset = (
  preset: ModelPreset,
  providers: Providers,
  states: KeyValidationStates,
): ResolvedPreset =>
  resolvePreset(preset, providers, () => {
    const choice = selectMergeFallbackPreservingLocality(preset, providers, states);
    return choice.preset && preset.reasoning_effort
      ? { ...choice, preset: { ...choice.preset, reasoning_effort: preset.reasoning_effort } }
      : choice;
  });

/** The model that new chats start with, after its provider or the provider list has changed. */
const resolveMainPreset = (
  preset: ModelPreset,
  providers: Providers,
  states: KeyValidationStates,
  tier?: string | null,
): ResolvedPreset =>
  resolvePreset(preset, providers, () =>
    selectMainFallbackPreservingLocality(preset, providers, states, tier),
  );

/** The changed presets alone; a field that is absent stays as it is. */
export type ReconciledPresets = Partial<
  Pick<GlobalState, "selectedMergeModelPreset" | "defaultMainModelPreset" | "subagentModelPreset">
>;

/** Brings the chosen models in line with a provider list. */
export function reconcilePresets(
  state: Pick<GlobalState, keyof ReconciledPresets | "apiKeyValidationStatus">,
  providers: Providers,
  tier?: string | null,
): ReconciledPresets {
  const { selectedMergeModelPreset: merge, defaultMainModelPreset: main, apiKeyValidationStatus } = state;
  const changed: ReconciledPresets = {};
  if (merge) {
    const { preset, usedFallback } = resolveMergePreset(merge, providers, apiKeyValidationStatus);
    const provider = providers.find(({ id }) => id === merge.provider_id);
    // The user's own choice stays while its model or key is missing.
    const isKept = usedFallback && provider && !provider.isVantreProvider;
    if (!isKept && !isSameValue(preset, merge)) changed.selectedMergeModelPreset = preset;
  }
  if (main) {
    const { preset } = resolveMainPreset(main, providers, apiKeyValidationStatus, tier);
    if (!isSameValue(preset, main)) changed.defaultMainModelPreset = preset;
  }
  // The sub-agents' model is never replaced; it only takes over what its provider tells of it.
  const subagent = resolvePresetFromProviders(state.subagentModelPreset, providers);
  if (subagent && !isSameValue(stripApiKey(subagent), state.subagentModelPreset))
    changed.subagentModelPreset = stripApiKey(subagent);
  return changed;
}
