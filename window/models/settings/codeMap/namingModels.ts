/*
 * Works out which models can name code map parts and how the saved choice stands among them.
 * Providers are filtered by usability and their models by eligibility, then both are sorted by
 * price. A saved choice found in the result becomes the select's value; otherwise the result
 * carries its display names and the reason for its absence.
 */
import {
  isNamingModelEligible,
  type ModelProvider,
  type ModelSelection,
  type ProviderModel,
} from "../../../../contract";
import {
  isDemoProvider,
  isEndpointBacked,
  type KeyValidationStates,
  localizeProviderName,
  PREDEFINED_PROVIDERS,
} from "../../../catalogue";
import { type OfferedByProvider, toModelValue } from "../ModelGroups";

/** An unchecked key counts as usable. */
const isNamingProviderUsable = (provider: ModelProvider, states: KeyValidationStates): boolean => {
  if (isDemoProvider(provider)) return false;
  // A local provider is judged by its endpoint and needs no key.
  if (provider.isLocal) return isEndpointBacked(provider);
  return provider.apiKey.trim() !== "" && states[provider.id]?.status !== "invalid";
};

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
  // The filter makes a new array, so sorting leaves provider.models untouched. Groups without
  // models must go before the last sort, which reads the cheapest model of each group.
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
  // If a usable provider still has the model, only isNamingModelEligible can have kept it out of
  // the groups, and that is reported as too costly.
  const isListed = provider && isNamingProviderUsable(provider, states) && provider.models.some(isSaved);
  return {
    groups,
    value: "unavailable",
    unavailable: selectionDisplayNames(saved, providers),
    unavailableReason: isListed ? "too_costly" : "unavailable",
  };
}

/**
 * The output price decides and the input price breaks ties: 2 out and 1 in comes after 2 out and
 * 0.5 in. A missing price counts as 0 and so sorts first.
 */
const byPrice = (a: ProviderModel, b: ProviderModel): number =>
  (a.output_cpm ?? 0) - (b.output_cpm ?? 0) || (a.input_cpm ?? 0) - (b.input_cpm ?? 0);

export interface DisplayNames {
  provider: string;
  model: string;
}

/** Also finds names for removed models that the catalogue still knows. */
export function selectionDisplayNames(
  { provider_id, model_id }: ModelSelection,
  providers: readonly ModelProvider[],
): DisplayNames {
  // The user's providers come first, so their names win over predefined ones with the same id.
  const known = [...providers, ...PREDEFINED_PROVIDERS].filter(({ id }) => id === provider_id);
  const model = known.flatMap(({ models }) => models).find(({ id }) => id === model_id);
  return {
    provider: known[0] ? localizeProviderName(known[0]) : provider_id,
    model: model?.displayName || model?.name || model_id,
  };
}
