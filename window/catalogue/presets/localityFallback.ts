/*
 * Routes the search for a replacement by where the saved model ran. For a local one, amongLocal
 * narrows the providers before the default selection sees them; otherwise the full list is passed
 * on.
 */
import type { ModelPreset, ModelProvider } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import type { KeyValidationStates } from "../keyValidation";
import { isDemoProvider, isLocalPreset, isLocalProvider } from "../providers";
import { type DefaultModelChoice, selectDefaultMergeModel, selectDefaultModel } from "./defaultModel";

/**
 * Finds a replacement for a model that can't be used. A local model is never replaced by an online one, because the
 * chat's text must stay on the user's machine.
 */

type Saved = Partial<ModelPreset> | null | undefined;

/**
 * The tier is dropped for local models, since selectDefaultModel uses it only to pick a hosted
 * model.
 */
export const selectMainFallbackPreservingLocality = (
  saved: Saved,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  tier?: string | null,
): DefaultModelChoice =>
  isLocalPreset(saved, providers)
    ? amongLocal("main", providers, (local) => selectDefaultModel(local, states))
    : selectDefaultModel(providers, states, tier);

export const selectMergeFallbackPreservingLocality = (
  saved: Saved,
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
): DefaultModelChoice =>
  isLocalPreset(saved, providers)
    ? amongLocal("merge", providers, (local) => selectDefaultMergeModel(local, states))
    : selectDefaultMergeModel(providers, states);

function amongLocal(
  type: "main" | "merge",
  providers: readonly ModelProvider[],
  select: (local: ModelProvider[]) => DefaultModelChoice,
): DefaultModelChoice {
  // Demo providers are excluded even if they count as local.
  const local = providers.filter((provider) => isLocalProvider(provider) && !isDemoProvider(provider));
  // If local providers exist but none has a usable model, the selection itself reports
  // "no_valid_provider". The reason "no_local_provider" is kept for an empty list.
  if (local.length > 0) return select(local);
  const details = `Local ${type} preset with no local provider available`;
  logger.warn(LogCategory.RENDERER, "[ModelPreset] {}; no hosted model takes its place", details);
  return { preset: null, reason: "no_local_provider", details };
}
