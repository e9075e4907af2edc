import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { isInstalledLocalModel, localModelDirName } from "../localModels";
import { isLocalProvider } from "../providers";
import { resolveSamplingParams } from "../samplingParams";
import { catalogBudgetFields, endpointOf } from "./buildPreset";
import { withProviderName } from "./displayNames";

type Providers = readonly ModelProvider[];

export const findPresetModel = (
  provider: ModelProvider | undefined,
  preset: Pick<ModelPreset, "model_id" | "model">,
): ProviderModel | undefined =>
  provider?.models.find(({ id }) => id === preset.model_id) ??
  provider?.models.find(({ name }) => name === preset.model);

const providerOf = (providers: Providers, preset: ModelPreset) =>
  providers.find(({ id }) => id === preset.provider_id);

const capabilityFields = (model: ProviderModel) => ({
  supportsReasoningEffort: model.supportsReasoningEffort,
  supportsWebSearch: model.supportsWebSearch,
  visionEnabled: model.visionEnabled,
  apiCompatibility: model.apiCompatibility,
  apiCompatibilitySource: model.apiCompatibilitySource,
  ...(model.capabilities ? { capabilities: model.capabilities } : {}),
});

/**
 * Completes a preset for a request with the provider's current names, endpoint, key and capabilities. Token limits,
 * prices and sampling stay as they are.
 */
export function mergePresetWithProvider(providers: Providers, preset: ModelPreset): ModelPreset {
  const provider = providerOf(providers, preset);
  if (!provider) return { ...preset };
  const model = findPresetModel(provider, preset);
  // `preset.model` may be an old name, or only an id if the server was unreachable when the model was chosen.
  const wireName = model?.name || preset.model;
  return {
    ...preset,
    provider: provider.name,
    model: wireName,
    name: `${provider.name} ${wireName}`.trim(),
    displayName: withProviderName(provider.name, model?.displayName || wireName),
    apiEndpoint: endpointOf(provider, model),
    apiKey: preset.apiKey || provider.apiKey,
    isVantreProvider: preset.isVantreProvider ?? provider.isVantreProvider ?? false,
    ...(model && {
      ...capabilityFields(model),
      reasoning_effort: preset.reasoning_effort ?? model.reasoning_effort ?? "medium",
    }),
  };
}

const refreshed = (
  providers: Providers,
  preset: ModelPreset,
  fields: (model: ProviderModel, provider: ModelProvider) => Partial<ModelPreset>,
): ModelPreset => {
  const provider = providerOf(providers, preset);
  const model = findPresetModel(provider, preset);
  return provider && model ? { ...preset, ...fields(model, provider) } : preset;
};

/**
 * Updates what a request needs: the model's name, address, capabilities and temperature. Since the model was chosen, the
 * user may have changed its settings, a server can have moved, and the local engine takes another port at every start.
 */
export const refreshPresetForRequest = (providers: Providers, preset: ModelPreset): ModelPreset =>
  refreshed(providers, preset, (model, provider) => ({
    ...capabilityFields(model),
    temperature: undefined,
    top_p: undefined,
    deferSamplingToGateway: undefined,
    ...resolveSamplingParams(model),
    model: model.name,
    apiEndpoint: endpointOf(provider, model),
  }));

/** Updates a preset from its provider. If the model's id has changed, the model is found by its name. */
export const refreshPresetFromCatalog = (providers: Providers, preset: ModelPreset): ModelPreset =>
  refreshed(providers, preset, (model) => ({
    ...capabilityFields(model),
    model_id: model.id,
    ...catalogBudgetFields(model),
  }));

/**
 * Corrects the id in a local preset if the model is now registered under another one. Returns null if nothing is wrong,
 * or if the model can't be identified.
 */
export function repairPresetModelId<Preset extends Partial<ModelPreset>>(
  preset: Preset | null | undefined,
  providers: Providers,
): Preset | null {
  const provider = preset?.provider_id && providers.find(({ id }) => id === preset.provider_id);
  if (!preset || !provider || !isLocalProvider(provider) || provider.models.length === 0) return null;
  if (provider.models.some(({ id }) => id === preset.model_id)) return null;
  const model = replacementFor(preset, provider);
  if (!model) return null;
  return {
    ...preset,
    model_id: model.id,
    ...(typeof preset.model === "string" ? { model: model.name } : {}),
    ...(typeof preset.apiEndpoint === "string"
      ? { apiEndpoint: model.apiEndpoint || provider.apiEndpoint || preset.apiEndpoint }
      : {}),
  };
}

function replacementFor(
  preset: Partial<ModelPreset>,
  { name: provider, models }: ModelProvider,
): ProviderModel | undefined {
  const sameName = preset.model && models.find(({ name }) => name === preset.model);
  if (sameName) return sameName;
  // If `preset.model` is only an id, the model can still be found by its displayed name.
  if (!isInstalledLocalModel(preset))
    return models.find(
      ({ name, displayName }) => withProviderName(provider, displayName || name) === preset.displayName,
    );
  const folder = localModelDirName(preset);
  return models.find(({ name }) => localModelDirName({ model: name }) === folder);
}

export const REASONING_EFFORT_SCALE: readonly ReasoningEffort[] = ["max", "xhigh", "high", "medium", "low"];

/** Sets the lowest reasoning effort, for simple background work. */
export function withLowestReasoningEffort(preset: ModelPreset): ModelPreset {
  const { reasoningType, allowedReasoningEfforts: allowed } = preset.capabilities ?? {};
  if (preset.supportsReasoningEffort !== true || reasoningType === "on-off") return preset;
  if (!allowed?.length) return { ...preset, reasoning_effort: "low" };
  const weakest = REASONING_EFFORT_SCALE.findLast((effort) => allowed.includes(effort));
  return weakest ? { ...preset, reasoning_effort: weakest } : preset;
}
