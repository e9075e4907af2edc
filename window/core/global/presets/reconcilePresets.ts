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

/** The preset with its model's current data, or null if the model no longer exists. */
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
  // A local server lists no models while it's stopped, so the choice is kept.
  if (isLocalPreset(preset, providers)) return { preset, usedFallback: false };
  const fallback = selectFallback().preset;
  return { preset: fallback && stripApiKey(fallback), usedFallback: true };
}

/** The helper model, checked against the changed providers. */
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

/** The model for new chats, checked against the changed providers. */
const resolveMainPreset = (
  preset: ModelPreset,
  providers: Providers,
  states: KeyValidationStates,
  tier?: string | null,
): ResolvedPreset =>
  resolvePreset(preset, providers, () =>
    selectMainFallbackPreservingLocality(preset, providers, states, tier),
  );

/** Only the changed presets. */
export type ReconciledPresets = Partial<
  Pick<GlobalState, "selectedMergeModelPreset" | "defaultMainModelPreset" | "subagentModelPreset">
>;

/** Checks the chosen models against the list of providers, and replaces those that no longer exist. */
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
    // The user's own choice is kept while its model or key is missing.
    const isKept = usedFallback && provider && !provider.isVantreProvider;
    if (!isKept && !isSameValue(preset, merge)) changed.selectedMergeModelPreset = preset;
  }
  if (main) {
    const { preset } = resolveMainPreset(main, providers, apiKeyValidationStatus, tier);
    if (!isSameValue(preset, main)) changed.defaultMainModelPreset = preset;
  }
  // The model of sub-agents is never replaced, only updated with its provider's data.
  const subagent = resolvePresetFromProviders(state.subagentModelPreset, providers);
  if (subagent && !isSameValue(stripApiKey(subagent), state.subagentModelPreset))
    changed.subagentModelPreset = stripApiKey(subagent);
  return changed;
}
