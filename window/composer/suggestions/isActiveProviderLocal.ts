import { useGlobalStore } from "../../core";
import { isLocalPreset } from "../../models/catalogue";

/** Whether new chats talk to a model on the user's own machine. */
export function isActiveProviderLocal(): boolean {
  const { defaultMainModelPreset, providers } = useGlobalStore.getState();
  return isLocalPreset(defaultMainModelPreset, providers);
}
