import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { isInstalledLocalModel, localModelDirName } from "../localModels";
import { isLocalProvider } from "../providers";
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

/** What a request must know of the model as it is now. */
const capabilityFields = (model: ProviderModel) => ({
  supportsReasoningEffort: model.supportsReasoningEffort,
  supportsWebSearch: model.supportsWebSearch,
  visionEnabled: model.visionEnabled,
  apiCompatibility: model.apiCompatibility,
  apiCompatibilitySource: model.apiCompatibilitySource,
  ...(model.capabilities ? { capabilities: model.capabilities } : {}),
});

/**
 * Completes a preset for a request: names, endpoint, key and capabilities as its provider has them now.
 * Budget, prices and sampling stay.
 */
export function mergePresetWithProvider(providers: Providers, preset: ModelPreset): ModelPreset {
  const provider = providerOf(providers, preset);
  if (!provider) return { ...preset };
  const model = findPresetModel(provider, preset);
  // The preset may hold only an id, from a time when its server was away, or the model's old name.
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
  fields: (model: ProviderModel) => Partial<ModelPreset>,
): ModelPreset => {
  const model = findPresetModel(providerOf(providers, preset), preset);
  return model ? { ...preset, ...fields(model) } : preset;
};

export const refreshPresetCapabilities = (providers: Providers, preset: ModelPreset): ModelPreset =>
  refreshed(providers, preset, capabilityFields);

/** Also finds the model again by its name when its id has changed. */
export const refreshPresetFromCatalog = (providers: Providers, preset: ModelPreset): ModelPreset =>
  refreshed(providers, preset, (model) => ({
    ...capabilityFields(model),
    model_id: model.id,
    ...catalogBudgetFields(model),
  }));

/**
 * Points a local preset at its model again after the model was registered under another id. Null when
 * there is nothing to repair, or no way to tell which model it was.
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
  // A chat's stored choice holds only the name that was shown. A model of another name is another model, even if the
  // server has no second one.
  if (!isInstalledLocalModel(preset))
    return models.find(
      ({ name, displayName }) => withProviderName(provider, displayName || name) === preset.displayName,
    );
  const folder = localModelDirName(preset);
  return models.find(({ name }) => localModelDirName({ model: name }) === folder);
}

export const REASONING_EFFORT_SCALE: readonly ReasoningEffort[] = ["max", "xhigh", "high", "medium", "low"];

/** For side work, which needs little thought. */
export function withLowestReasoningEffort(preset: ModelPreset): ModelPreset {
  const { reasoningType, allowedReasoningEfforts: allowed } = preset.capabilities ?? {};
  if (preset.supportsReasoningEffort !== true || reasoningType === "on-off") return preset;
  if (!allowed?.length) return { ...preset, reasoning_effort: "low" };
  const weakest = REASONING_EFFORT_SCALE.findLast((effort) => allowed.includes(effort));
  return weakest ? { ...preset, reasoning_effort: weakest } : preset;
}
