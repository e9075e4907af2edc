import { isLocalPreset, resolveMainFromDefaultAndComputed } from "../../catalogue";
import { useGlobalStore } from "../../core";

/** Whether new chats use a model on the user's own machine, even if that model isn't available now. */
export function isActiveProviderLocal(): boolean {
  const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const preset = resolveMainFromDefaultAndComputed(defaultMainModelPreset, providers, apiKeyValidationStatus);
  return isLocalPreset(preset ?? defaultMainModelPreset, providers);
}
