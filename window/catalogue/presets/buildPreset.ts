/*
 * Turns catalogue entries and saved selections into the presets used to call a model. toPreset
 * finds the provider and model by id and passes them to buildPreset, which combines fields of both
 * and gets its limits from catalogBudgetFields. toSelection goes the other way and keeps just the
 * two ids, which are also what isSamePresetIdentity compares.
 */
import type { ModelPreset, ModelProvider, ModelSelection, ProviderModel } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { VANTRE_BASE_CAPABILITIES } from "../predefined/capabilities";
import { isLocalProvider } from "../providers";
import { resolveSamplingParams } from "../samplingParams";
import { checkModelBudget, defaultCompletionReserve } from "../tokenBudget";
import { shortVantreName } from "../vantreModels";
import { withProviderName } from "./displayNames";

export type BudgetFields = Pick<
  ModelPreset,
  "max_tokens" | "max_completion_tokens" | "input_cpm" | "output_cpm"
>;

/**
 * Models of the local provider have their own addresses, because they come from two servers: the user's own and the
 * program's engine.
 */
export const endpointOf = (provider: ModelProvider, model: ProviderModel | undefined): string =>
  (isLocalProvider(provider) && model?.apiEndpoint) || provider.apiEndpoint || "";

/** Makes a preset to call a model, without the provider's key. */
export function buildPreset(provider: ModelProvider, model: ProviderModel): ModelPreset {
  // Both values are added below only when set, so a preset without a temperature lacks the key
  // altogether instead of holding undefined.
  const { temperature, deferSamplingToGateway } = resolveSamplingParams(model);
  // For OpenAI's "gpt-5.4", name becomes "OpenAI gpt-5.4" and displayName "OpenAI GPT-5.4". A
  // Vantre model's own capabilities are laid over the base set, so it needs to state only the
  // differences.
  return {
    provider_id: provider.id,
    model_id: model.id,
    name: `${provider.name} ${model.name}`.trim(),
    displayName: withProviderName(provider.name, model.displayName || model.name),
    provider: provider.name,
    model: model.name,
    apiEndpoint: endpointOf(provider, model),
    ...(temperature === undefined ? {} : { temperature }),
    ...(deferSamplingToGateway ? { deferSamplingToGateway } : {}),
    ...catalogBudgetFields(model),
    reasoning_effort: model.reasoning_effort ?? "medium",
    supportsReasoningEffort: model.supportsReasoningEffort,
    supportsWebSearch: model.supportsWebSearch,
    visionEnabled: model.visionEnabled,
    useResponsesAPI: provider.name === "OpenAI",
    apiCompatibility: model.apiCompatibility,
    apiCompatibilitySource: model.apiCompatibilitySource,
    capabilities: provider.isVantreProvider
      ? { ...VANTRE_BASE_CAPABILITIES, ...model.capabilities }
      : model.capabilities,
    isVantreProvider: provider.isVantreProvider ?? false,
  };
}

/** A model's prices and token limits. If the reserve for the reply would fill the context window, it's reduced. */
export function catalogBudgetFields(model: ProviderModel): BudgetFields {
  // Only a missing limit gets the computed default; an explicit 0 is kept and goes through the
  // check as it is.
  const reserve = model.max_completion_tokens ?? defaultCompletionReserve(model.max_tokens);
  const check = checkModelBudget(model.max_tokens, reserve);
  return {
    max_tokens: model.max_tokens,
    max_completion_tokens: check.kind === "clamped" ? check.max_completion_tokens : reserve,
    input_cpm: model.input_cpm,
    output_cpm: model.output_cpm,
  };
}

/** Makes a preset from a selection. If the hosted service hasn't listed its models yet, a placeholder is used. */
export function toPreset(
  selection: ModelSelection | null | undefined,
  providers: readonly ModelProvider[],
): ModelPreset | null {
  // An empty selection stays null or undefined here and ends in the same null as an unknown
  // provider.
  const provider = selection && providers.find(({ id }) => id === selection.provider_id);
  if (!provider) return null;
  const model = provider.models.find(({ id }) => id === selection.model_id);
  if (model) return buildPreset(provider, model);
  // An empty list means the models aren't known yet. Once there are some, an unknown id is a real
  // miss and gives null.
  if (provider.id !== "vantre" || provider.models.length > 0) return null;
  const name = shortVantreName(selection.model_id);
  logger.info(
    LogCategory.RENDERER,
    `[ModelPreset] toPreset: Creating placeholder for Vantre model ${name} (models not yet loaded)`,
  );
  // No catalogue entry exists to copy from, so prices, token limits and temperature are absent.
  return {
    provider_id: provider.id,
    provider: provider.name,
    model_id: selection.model_id,
    model: name,
    name,
    apiEndpoint: provider.apiEndpoint,
    capabilities: VANTRE_BASE_CAPABILITIES,
    deferSamplingToGateway: true,
    isVantreProvider: true,
  };
}

/**
 * A whole preset can be passed in; its other fields are dropped.
 */
export const toSelection = (preset: ModelSelection | null | undefined): ModelSelection | null =>
  preset ? { provider_id: preset.provider_id, model_id: preset.model_id } : null;

/**
 * Two missing selections don't count as the same: the result is false.
 */
export const isSamePresetIdentity = (
  a: ModelSelection | null | undefined,
  b: ModelSelection | null | undefined,
): boolean => Boolean(a && b && a.provider_id === b.provider_id && a.model_id === b.model_id);
