/*
 * Picks the models offered for background work and turns a chosen one into a preset. Providers
 * that aren't ready or have no suitable model are left out, so an empty result means that nothing
 * can be chosen.
 */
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

/** The usable providers, with those of their models that suit background work. */
export const findHelperModels = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): OfferedByProvider[] =>
  providers
    .filter((provider) => isProviderReady(states, provider))
    .map((provider) => ({ provider, models: provider.models.filter((model) => suits(provider, model)) }))
    .filter(({ models }) => models.length > 0);

/**
 * The order matters: the hosted service goes by its two names alone, and the chat check comes
 * before the exemption, so local and custom providers don't offer other kinds of models either.
 */
function suits(provider: ModelProvider, model: ProviderModel): boolean {
  if (provider.isVantreProvider) return ["vantre-small", "vantre-medium"].includes(model.name);
  if (!isChatModel(model)) return false;
  // The price and size of these providers' models are unknown, so all are offered.
  if (provider.isLocal || hasCustomEndpoint(provider) || provider.name === "OpenRouter") return true;
  const isSmall = (["small", "medium"] as const).some((tier) =>
    isModelInTier(provider.name, model.name, tier),
  );
  return isSmall && !isLegacyModelName(model.name);
}

/**
 * Without an effort of its own, the model gets "low".
 */
export const toHelperPreset = (provider: ModelProvider, model: ProviderModel): ModelPreset => ({
  ...buildPreset(provider, model),
  displayName: withProviderName(provider.name, localizeModelTier(model.displayName || model.name)),
  reasoning_effort: model.reasoning_effort ?? "low",
});
