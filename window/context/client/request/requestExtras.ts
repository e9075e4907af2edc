/*
 * Gathers the models, keys and switches that go to the host with a request. Each preset is
 * refreshed from the providers, loses the key stored in it and gets the one chosen here by
 * provider id. The main model alone also takes the graph augmentation setting and the record of
 * rejected media. Providers are described for the host without their retired models.
 */
import type {
  AvailableProvider,
  LLMRequestPayload,
  ModelPreset,
  ModelProvider,
  ProviderModel,
} from "../../../../contract";
import { buildPreset, refreshPresetForRequest, resolveSamplingParams } from "../../../catalogue";
import { applyMediaRejections, type GlobalState, stripApiKey } from "../../../core";

export type RequestExtras = Required<
  Pick<
    LLMRequestPayload,
    | "modelPreset"
    | "subagentModelMode"
    | "subagentModelPreset"
    | "helperModelPreset"
    | "vantreMediumPreset"
    | "availableProviders"
  >
>;

/** The user's models and settings that a request sends to the host. */
export function buildRequestLLMExtras(
  settings: GlobalState,
  preset: ModelPreset,
  { withApiKeys }: { withApiKeys: boolean },
): RequestExtras {
  const { providers, providerApiKeys, enableWebSearch, enableGraphAugmentation, mediaRejections } = settings;
  // The provider's present key wins, then the preset's own, then the stored one. An empty key
  // counts as none and lets the next source answer.
  const keyOf = (providerId: string, ownKey?: string): string | undefined =>
    withApiKeys
      ? providers.find(({ id }) => id === providerId)?.apiKey || ownKey || providerApiKeys[providerId]
      : undefined;
  // The old key is stripped before the chosen one is added, so a preset for which no key is found
  // carries none.
  const complete = (of: ModelPreset, apiKey: string | undefined): ModelPreset => ({
    ...stripApiKey(refreshPresetForRequest(providers, of)),
    ...(apiKey && { apiKey }),
    enableWebSearch,
  });
  const helper = (of: ModelPreset | null | undefined): ModelPreset | null =>
    of ? complete(of, keyOf(of.provider_id)) : null;

  // Only the main preset may offer its own key, and not if it's hosted. Helper models rely on the
  // provider's key or the stored one.
  const main = complete(preset, keyOf(preset.provider_id, isHosted(preset) ? undefined : preset.apiKey));
  return {
    modelPreset: applyMediaRejections({ ...main, enableGraphAugmentation }, mediaRejections),
    subagentModelMode: settings.subagentModelMode,
    subagentModelPreset: helper(settings.subagentModelPreset),
    helperModelPreset: helper(settings.selectedMergeModelPreset),
    vantreMediumPreset: helper(findVantreMedium(providers)),
    availableProviders: providers.map((provider) => describeProvider(provider, keyOf(provider.id))),
  };
}

/**
 * Whether Vantre's own service hosts the model. Such a model gets the account's key, since the one stored with it may
 * be another account's.
 */
const isHosted = ({ isVantreProvider, provider_id }: ModelPreset): boolean =>
  isVantreProvider === true || provider_id?.toLowerCase() === "vantre";

/**
 * Null if no provider is marked as Vantre's own, or if the first one marked doesn't list the
 * model.
 */
function findVantreMedium(providers: readonly ModelProvider[]): ModelPreset | null {
  const provider = providers.find(({ isVantreProvider }) => isVantreProvider);
  const model = provider?.models.find(({ id }) => id === "vantre-medium");
  return provider && model ? buildPreset(provider, model) : null;
}

/**
 * Fields are named one by one, so whatever else a provider holds stays out of the request.
 */
const describeProvider = (
  { id, name, apiEndpoint, isVantreProvider, isLocal, models }: ModelProvider,
  apiKey: string | undefined,
): AvailableProvider => ({
  id,
  name,
  apiEndpoint,
  isVantreProvider,
  isLocal,
  ...(apiKey && { apiKey }),
  models: models.filter(({ isRetired }) => !isRetired).map(describeModel),
});

/**
 * A new field of ProviderModel must be added here to reach the host through this list. The
 * temperature is the resolved one, not the model's raw value.
 */
const describeModel = (model: ProviderModel): ProviderModel => ({
  id: model.id,
  name: model.name,
  displayName: model.displayName,
  apiEndpoint: model.apiEndpoint,
  intelligenceRating: model.intelligenceRating,
  costRating: model.costRating,
  supportsReasoningEffort: model.supportsReasoningEffort,
  supportsWebSearch: model.supportsWebSearch,
  visionEnabled: model.visionEnabled,
  capabilities: model.capabilities,
  apiCompatibility: model.apiCompatibility,
  apiCompatibilitySource: model.apiCompatibilitySource,
  temperature: resolveSamplingParams(model).temperature,
  deferSamplingToGateway: model.deferSamplingToGateway,
  max_tokens: model.max_tokens,
  max_completion_tokens: model.max_completion_tokens,
  input_cpm: model.input_cpm,
  output_cpm: model.output_cpm,
  reasoning_effort: model.reasoning_effort,
});
