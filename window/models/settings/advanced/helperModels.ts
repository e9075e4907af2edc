import type { ModelPreset, ModelProvider, ProviderModel } from "../../../../contract";
import { isChatModel, isLegacyModelName } from "../../../../contract";
import {
  buildPreset,
  hasCustomEndpoint,
  isModelInTier,
  isProviderReady,
  type KeyValidationStates,
  localizeModelTier,
  withProviderName,
} from "../../../catalogue";
import type { OfferedByProvider } from "../ModelGroups";

/** Providers that are ready, with the models that suit side work. */
export const findHelperModels = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): OfferedByProvider[] =>
  providers
    .filter((provider) => isProviderReady(states, provider))
    .map((provider) => ({ provider, models: provider.models.filter((model) => suits(provider, model)) }))
    .filter(({ models }) => models.length > 0);

function suits(provider: ModelProvider, model: ProviderModel): boolean {
  if (provider.isVantreProvider) return ["vantre-small", "vantre-medium"].includes(model.name);
  if (!isChatModel(model)) return false;
  // Nothing is known of the price or size of what these list.
  if (provider.isLocal || hasCustomEndpoint(provider) || provider.name === "OpenRouter") return true;
  const isSmall = (["small", "medium"] as const).some((tier) =>
    isModelInTier(provider.name, model.name, tier),
  );
  return isSmall && !isLegacyModelName(model.name);
}

export const toHelperPreset = (provider: ModelProvider, model: ProviderModel): ModelPreset => ({
  ...buildPreset(provider, model),
  displayName: withProviderName(provider.name, localizeModelTier(model.displayName || model.name)),
  reasoning_effort: model.reasoning_effort ?? "low",
});
