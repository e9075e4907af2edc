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

/** The model that a new chat would run with. */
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
 * The helper model is the quicker one to talk with, where it costs less than the main one. The smallest ones can't
 * tell the companion's tools apart.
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
