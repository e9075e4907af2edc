import { useMemo } from "react";
import type { ModelPreset } from "../../../contract";
import {
  isInstalledLocalModel,
  refreshPresetFromCatalog,
  resolveMainFromDefaultAndComputed,
  unlessRetired,
} from "../../catalogue";
import { chatStore, useChatStore } from "../../chat";
import {
  stripApiKey,
  useApiKeyValidationStatus,
  useAuthStore,
  useGlobalStore,
  useProviders,
} from "../../core";

/** The active chat's own main model with its provider's current data; null if the provider no longer offers it. */
export function useCurrentChatMainPreset(): ModelPreset | null {
  const providers = useProviders();
  const preset = useChatStore(
    ({ _activeSessionId, _stateBySession }) =>
      (_activeSessionId && _stateBySession.get(_activeSessionId)?.mainModelPreset) || null,
  );
  return useMemo(() => {
    const provider = preset && providers.find(({ id }) => id === preset.provider_id);
    if (!provider) return null;
    if (provider.models.some(({ id }) => id === preset.model_id))
      return refreshPresetFromCatalog(providers, preset);
    return isInstalledLocalModel(preset) ? preset : null;
  }, [preset, providers]);
}

/** The active chat's main model if it's still offered, else the default for new chats. */
export function useMainModelPresetOrDefault(): { mainModelPreset: ModelPreset | null } {
  const current = useCurrentChatMainPreset();
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const preset = useGlobalStore((state) => state.defaultMainModelPreset);
  const tier = useAuthStore((state) => state.unlimitedTier);
  const byDefault = useMemo(
    () => resolveMainFromDefaultAndComputed(preset, providers, states, tier),
    [preset, providers, states, tier],
  );
  return { mainModelPreset: unlessRetired(current, providers) ?? byDefault };
}

/** Sets the main model of a chat (by default the active one) and of new chats. */
export function selectMainModel(
  preset: ModelPreset | null,
  chatId = chatStore.getState()._activeSessionId,
): void {
  // The key isn't stored with the choice: it would outlive a change of the provider's key.
  const chosen = preset && stripApiKey(preset);
  if (chatId) void chatStore.getState().setSessionModelPresets(chatId, chosen, null);
  useGlobalStore.getState().setDefaultMainModelPreset(chosen);
}
