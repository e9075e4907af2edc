import type { ConversationModels, ModelPreset } from "../../../contract";
import { resolveEffectiveMainPreset, resolveMainFromDefaultAndComputed } from "../../catalogue";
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

export function activeModels(): ConversationModels {
  const [main, helper] = [usableMainPreset(useGlobalStore.getState()), getActiveMergePreset()];
  return { mainPreset: main && stripApiKey(main), helperPreset: helper && stripApiKey(helper) };
}
