/*
 * Picks a model when none was chosen or the chosen one can't be used. Both exported functions
 * start from choosable, which removes unusable providers and retired models, and then try one
 * search after another until a provider and model turn up. That pair goes through chosen, which
 * builds the preset and records the search that won. The order of providers matters, because
 * several searches take the first match.
 */
import { isChatModel, type ModelPreset, type ModelProvider, type ProviderModel } from "../../../contract";
import { LogCategory, LogLevel, logger } from "../../logger";
import type { KeyValidationStates } from "../keyValidation";
import { combinedPrice, getModelScore, isModelInTier, type ModelTier } from "../modelTiers";
import { LOCAL_PROVIDER } from "../predefined/local";
import { DEFAULT_VANTRE_MODEL_ID, MODEL_TIER_IDS } from "../vantreModels";
import { buildPreset } from "./buildPreset";
import { isProviderValid } from "./usableProviders";

export interface DefaultModelChoice {
  preset: ModelPreset | null;
  reason:
    | "vantre_preferred"
    | "local_fallback"
    | "best_in_tier"
    | "fallback_first"
    | "no_valid_provider"
    | "no_local_provider";
  /** for the log */
  details?: string;
}

interface ProviderWithModel {
  provider: ModelProvider;
  model: ProviderModel;
}

/**
 * The combined price has to stay below this; a model at exactly 10 is left out.
 */
const MOST_PRICE_FOR_HELPER = 10;

/**
 * Providers are copied, so the caller's lists keep their retired models. A provider whose models
 * are all retired stays, with an empty list.
 */
const choosable = (providers: readonly ModelProvider[], states: KeyValidationStates): ModelProvider[] =>
  providers
    .filter((provider) => isProviderValid(states, provider))
    .map((provider) => ({ ...provider, models: provider.models.filter(({ isRetired }) => !isRetired) }));

/** The main model if the user hasn't chosen one. */
export function selectDefaultModel(
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  tier?: string | null,
): DefaultModelChoice {
  const valid = choosable(providers, states);
  // A tier without an entry gives undefined, which matches no named model, so the search moves on
  // to the other providers.
  const hosted = findHosted(valid, tier ? MODEL_TIER_IDS[tier] : DEFAULT_VANTRE_MODEL_ID);
  if (hosted) return chosen(hosted, "vantre_preferred");
  // The small tier isn't searched here; such a model can be chosen only by the fallback below.
  const best = bestInTier(valid, "large") ?? bestInTier(valid, "medium");
  if (best) return chosen(best, "best_in_tier");
  // Skips providers without models if another has some. When all are empty, the first one is kept
  // so that the details can say so.
  const provider = valid.find(({ models }) => models.length > 0) ?? valid[0];
  // A model that can't chat is taken only if the provider has no chat model.
  const model = provider?.models.find(isChatModel) ?? provider?.models[0];
  if (provider && model) return chosen({ provider, model }, "fallback_first");
  return { preset: null, reason: "no_valid_provider", details: provider && "Valid provider has no models" };
}

/** The default helper model, for titles, summaries and the like: small, cheap and fast. */
export function selectDefaultMergeModel(
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): DefaultModelChoice {
  const choice = chooseMergeModel(choosable(providers, states));
  // Replaces the effort that buildPreset set, whichever search found the model.
  return choice.preset ? { ...choice, preset: { ...choice.preset, reasoning_effort: "low" } } : choice;
}

function chooseMergeModel(valid: ModelProvider[]): DefaultModelChoice {
  if (valid.length === 0) return { preset: null, reason: "no_valid_provider" };
  const hosted = findVantreSmallProvider(valid);
  if (hosted) return chosen(hosted, "vantre_preferred");
  const local = findLocalFallbackModel(valid);
  if (local) return chosen(local, "local_fallback");
  const best = bestInTier(valid, "small", (model) => combinedPrice(model) < MOST_PRICE_FOR_HELPER);
  if (best) return chosen(best, "best_in_tier");
  // Looks through the models of all providers, unlike the main choice, which settles on one
  // provider first. It also never settles for a model that can't chat.
  const first = pairs(valid).find(({ model }) => isChatModel(model));
  if (first) return chosen(first, "fallback_first");
  return {
    preset: null,
    reason: "no_valid_provider",
    details: "No chat-capable model on a valid provider",
  };
}

const findVantreSmallProvider = (
  providers: readonly ModelProvider[],
  accepts: (provider: ModelProvider) => boolean = () => true,
): ProviderWithModel | null =>
  pairs(providers.filter((provider) => provider.isVantreProvider && accepts(provider))).find(
    ({ model }) => (model.name || model.id).toLowerCase() === "vantre-small",
  ) ?? null;

/** The model "vantre-local" of a local server, or its only model. */
function findLocalFallbackModel(providers: readonly ModelProvider[]): ProviderWithModel | null {
  for (const provider of providers) {
    if (provider.id !== LOCAL_PROVIDER.id || !provider.isLocal) continue;
    const { models } = provider;
    // With several models and none called "vantre-local", there is no telling which to use, so
    // this server is passed over.
    const model =
      models.find(({ name, id }) => (name || id).toLowerCase() === "vantre-local") ??
      (models.length === 1 ? models[0] : undefined);
    if (model?.name && (model.apiEndpoint || provider.apiEndpoint)) return { provider, model };
  }
  return null;
}

/**
 * Keeps the order of providers, then of models within each, so find returns the earliest match.
 */
const pairs = (providers: readonly ModelProvider[]): ProviderWithModel[] =>
  providers.flatMap((provider) => provider.models.map((model) => ({ provider, model })));

const findHosted = (valid: ModelProvider[], modelName: string | undefined): ProviderWithModel | undefined =>
  pairs(valid).find(({ provider, model }) => provider.isVantreProvider && model.name === modelName);

function bestInTier(
  valid: ModelProvider[],
  tier: ModelTier,
  accepts: (model: ProviderModel) => boolean = () => true,
): ProviderWithModel | undefined {
  // Sorting is stable, so models with equal scores stay in list order and the earlier provider
  // wins.
  const ranked = pairs(valid)
    .filter(({ provider, model }) => isModelInTier(provider.name, model.name, tier) && accepts(model))
    .map((pair) => ({ ...pair, score: getModelScore(pair.model) }))
    .sort((a, b) => b.score - a.score);
  // The names are put together only if the message will be logged.
  if (ranked.length > 0 && logger.isEnabled(LogLevel.INFO, LogCategory.RENDERER)) {
    const best = ranked.slice(0, 10).map((pair) => `${nameOf(pair)} (${pair.score.toFixed(2)})`);
    // With 12 candidates, ten are named and this is " of 12"; with ten or fewer it's empty.
    const total = ranked.length > best.length ? ` of ${ranked.length}` : "";
    logger.info(LogCategory.RENDERER, "[ModelPreset] {} candidates{}: {}", tier, total, best.join(", "));
  }
  // Undefined if nothing qualified, which lets callers go on to the next tier with ??.
  return ranked[0];
}

const nameOf = ({ provider, model }: ProviderWithModel): string => `${provider.name} ${model.name}`;

const chosen = (pair: ProviderWithModel, reason: DefaultModelChoice["reason"]): DefaultModelChoice => ({
  preset: buildPreset(pair.provider, pair.model),
  reason,
  details: `${reason}: ${nameOf(pair)}`,
});
