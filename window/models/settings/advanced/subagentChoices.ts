import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../../contract";
import {
  buildPreset,
  isProviderValid,
  isVantreLargeOrXLarge,
  type KeyValidationStates,
  REASONING_EFFORT_SCALE,
  supportsReasoning,
} from "../../../catalogue";
import type { OfferedByProvider } from "../ModelGroups";

/** A model's value in the select is "custom:<provider>::<model>::<effort>". */

export const findSubagentModels = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): OfferedByProvider[] =>
  providers
    .filter((provider) => isProviderValid(states, provider) || states[provider.id]?.status === "loading")
    .map((provider) => ({ provider, models: modelsFor(provider) }))
    .filter(({ models }) => models.length > 0);

/**
 * Leaves out the hosted service's models that sub-agents may not use. Other providers keep their array, which avoids a
 * new render.
 */
const modelsFor = (provider: ModelProvider): ProviderModel[] =>
  provider.isVantreProvider
    ? provider.models.filter((model) => !isVantreLargeOrXLarge(provider, model))
    : provider.models;

/** The efforts that can be chosen for a model; only "none" if it doesn't reason. */
export function effortsOf(model: ProviderModel): readonly ReasoningEffort[] {
  if (!supportsReasoning(model)) return ["none"];
  if (model.capabilities?.reasoningType === "on-off") return ["on", "off"];
  const allowed = model.capabilities?.allowedReasoningEfforts;
  if (!allowed?.length) return REASONING_EFFORT_SCALE;
  return ([...REASONING_EFFORT_SCALE, "none"] as const).filter((effort) => allowed.includes(effort));
}

export const toSubagentValue = (
  providerId: string,
  modelId: string,
  effort: ReasoningEffort = "none",
): string => `custom:${providerId}::${modelId}::${effort}`;

export function subagentValueOf(preset: ModelPreset, providers: readonly ModelProvider[]): string {
  const { provider_id, model_id, reasoning_effort: effort } = preset;
  const model = providers.find(({ id }) => id === provider_id)?.models.find(({ id }) => id === model_id);
  const efforts: readonly ReasoningEffort[] = model ? effortsOf(model) : ["none"];
  const shown = efforts.find((offered) => offered === effort) ?? efforts[0];
  return toSubagentValue(provider_id, model_id, shown);
}

/** Reads a value of the select; null when the model isn't offered. */
export function readSubagentValue(value: string, offered: readonly OfferedByProvider[]): ModelPreset | null {
  const [providerId, modelId, effort, ...more] = value.replace(/^custom:/, "").split("::");
  const { provider, models = [] } = offered.find((each) => each.provider.id === providerId) ?? {};
  const model = models.find(({ id }) => id === modelId);
  if (!provider || !model || !effort || more.length > 0) return null;
  const { reasoning_effort: _, ...preset } = buildPreset(provider, model);
  return supportsReasoning(model) ? { ...preset, reasoning_effort: effort as ReasoningEffort } : preset;
}
