import { isLocalPreset, resolveMainFromDefaultAndComputed } from "../../catalogue";
import { useGlobalStore } from "../../core";

/** Whether new chats talk to a model on the user's own machine, also while that can't be had. */
export function isActiveProviderLocal(): boolean {
  const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const preset = resolveMainFromDefaultAndComputed(defaultMainModelPreset, providers, apiKeyValidationStatus);
  return isLocalPreset(preset ?? defaultMainModelPreset, providers);
}
