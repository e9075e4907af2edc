import type { ConversationModels, ModelPreset } from "../../../contract";
import {
  combinedPrice,
  isKnownAsWeak,
  resolveEffectiveMainPreset,
  resolveMainFromDefaultAndComputed,
} from "../../catalogue";
import {
  type GlobalState,
  getActiveMergePreset,
  stripApiKey,
  useAuthStore,
  useGlobalStore,
} from "../../core";

/** The model that a new chat would use. */
export function usableMainPreset({
  defaultMainModelPreset: chosen,
  providers,
  apiKeyValidationStatus: states,
}: GlobalState): ModelPreset | null {
  const preset = resolveMainFromDefaultAndComputed(
    chosen,
    providers,
    states,
    useAuthStore.getState().unlimitedTier,
  );
  return resolveEffectiveMainPreset(preset, providers, states).effectivePreset;
}

/**
 * Prefers the helper model if it's cheaper than the main one, because it's usually faster. The smallest models can't
 * use the companion's tools reliably, so they are left out.
 */
export function quickerPreset(main: ModelPreset | null, helper: ModelPreset | null): ModelPreset | null {
  const isCheaper = helper?.output_cpm !== undefined && main && combinedPrice(helper) < combinedPrice(main);
  return isCheaper && !isKnownAsWeak(helper) ? helper : null;
}

export function activeModels(): ConversationModels {
  const main = usableMainPreset(useGlobalStore.getState());
  const helper = quickerPreset(main, getActiveMergePreset());
  return { mainPreset: main && stripApiKey(main), helperPreset: helper && stripApiKey(helper) };
}
