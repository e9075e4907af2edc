import type { ModelProvider, ModelSelection, ProviderModel } from "../../../../contract";
import {
  isChatModel,
  isDemoProvider,
  isEndpointBacked,
  type KeyValidationStates,
  PREDEFINED_PROVIDERS,
} from "../../../catalogue";
import { isLegacyModelName } from "../legacyModels";
import { type OfferedByProvider, toModelValue } from "../ModelGroups";

/** Naming a map takes many small requests, so only models that cost little are offered for it. */

const HIGHEST_OUTPUT_PRICE =
  PREDEFINED_PROVIDERS.find(({ id }) => id === "vantre")?.models.find(({ name }) => name === "vantre-medium")
    ?.output_cpm ?? 0;

/** A key counts until it was found wrong. */
export const isNamingProviderUsable = (provider: ModelProvider, states: KeyValidationStates): boolean => {
  if (isDemoProvider(provider)) return false;
  if (provider.isLocal) return isEndpointBacked(provider);
  return provider.apiKey.trim() !== "" && states[provider.id]?.status !== "invalid";
};

const ANTHROPIC_MODEL = /(^|\/)(claude[-.]|anthropic\/)/i;

export function isNamingModelEligible(provider: ModelProvider, model: ProviderModel): boolean {
  const name = (model.name || model.id).toLowerCase();
  if (!isChatModel(model)) return false;
  if (provider.id === "1" || provider.name === "Anthropic") return false;
  if (ANTHROPIC_MODEL.test(model.id) || ANTHROPIC_MODEL.test(model.name)) return false;
  if (isLegacyModelName(name)) return false;
  if (provider.isVantreProvider) return name === "vantre-small" || name === "vantre-medium";
  const price = model.output_cpm ?? 0;
  return provider.isLocal === true || (price > 0 && price <= HIGHEST_OUTPUT_PRICE);
}

export interface NamingModelOptions {
  /** the cheapest first */
  groups: OfferedByProvider[];
  /** "helper", "unavailable", or provider and model joined by "::" */
  value: string;
  unavailable: DisplayNames | null;
  unavailableReason: "too_costly" | "unavailable" | null;
}

export function buildNamingModelOptions(
  saved: ModelSelection | null,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): NamingModelOptions {
  const groups = providers
    .filter((provider) => isNamingProviderUsable(provider, states))
    .map((provider) => ({
      provider,
      models: provider.models.filter((model) => isNamingModelEligible(provider, model)).sort(byPrice),
    }))
    .filter(({ models }) => models.length > 0)
    .sort((a, b) => byPrice(a.models[0], b.models[0]));
  const available = { groups, unavailable: null, unavailableReason: null };
  if (!saved) return { ...available, value: "helper" };

  const isSaved = ({ id }: ProviderModel) => id === saved.model_id;
  if (groups.some(({ provider, models }) => provider.id === saved.provider_id && models.some(isSaved)))
    return { ...available, value: toModelValue(saved.provider_id, saved.model_id) };
  const provider = providers.find(({ id }) => id === saved.provider_id);
  const isListed = provider && isNamingProviderUsable(provider, states) && provider.models.some(isSaved);
  return {
    groups,
    value: "unavailable",
    unavailable: selectionDisplayNames(saved, providers),
    unavailableReason: isListed ? "too_costly" : "unavailable",
  };
}

const byPrice = (a: ProviderModel, b: ProviderModel): number =>
  (a.output_cpm ?? 0) - (b.output_cpm ?? 0) || (a.input_cpm ?? 0) - (b.input_cpm ?? 0);

export interface DisplayNames {
  provider: string;
  model: string;
}

/** Names also what was removed, where the catalogue knows it. */
export function selectionDisplayNames(
  { provider_id, model_id }: ModelSelection,
  providers: readonly ModelProvider[],
): DisplayNames {
  const known = [...providers, ...PREDEFINED_PROVIDERS].filter(({ id }) => id === provider_id);
  const model = known.flatMap(({ models }) => models).find(({ id }) => id === model_id);
  return { provider: known[0]?.name ?? provider_id, model: model?.displayName || model?.name || model_id };
}
