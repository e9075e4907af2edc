import { isLocalPreset } from "../../catalogue";
import { useGlobalStore } from "../../core";

/** Whether new chats talk to a model on the user's own machine. */
export function isActiveProviderLocal(): boolean {
  const { defaultMainModelPreset, providers } = useGlobalStore.getState();
  return isLocalPreset(defaultMainModelPreset, providers);
}
