import type { ModelProvider } from "../../../contract";
import { canFetchModels, type KeyValidationStates } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { askForKeyCheck } from "./askForKeyCheck";
import { validateApiKey } from "./typedKeys";

/** Providers whose key has to be checked by itself, since they list no models that would prove it. */
const findKeyedProviders = (providers: readonly ModelProvider[]): ModelProvider[] =>
  providers.filter((provider) => !canFetchModels(provider) && provider.apiKey.trim());

export const hasUncheckedKey = (providers: readonly ModelProvider[], states: KeyValidationStates): boolean =>
  findKeyedProviders(providers).some(({ id }) => states[id]?.status !== "valid");

/** Checks the keys in the vault again that weren't found good, and may have been refused for a while only. */
export function revalidateStoredKeys(): void {
  const { providers, apiKeyValidationStatus, updateApiKeyValidationStatus } = useGlobalStore.getState();
  for (const { id } of findKeyedProviders(providers)) {
    const { status } = apiKeyValidationStatus[id] ?? { status: "idle" };
    if (status === "valid" || status === "loading") continue;
    // It may be used until a check says otherwise.
    if (status === "idle") updateApiKeyValidationStatus(id, { status, isOutage: true });
    void validateApiKey(id, false);
  }
}

/**
 * Checks what another window has stored without telling a result. It may have met an outage, or be closed by now.
 */
export function checkUntold(): void {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  for (const provider of providers) {
    const { status, severity, isOutage } = apiKeyValidationStatus[provider.id] ?? { status: "idle" };
    const isNew = canFetchModels(provider)
      ? !provider.isPredefined && provider.models.length === 0
      : provider.apiKey.trim();
    if (isNew && status === "idle" && !severity && !isOutage) void validateApiKey(provider.id, false);
  }
}

const LISTING_HOLDS_MS = 24 * 60 * 60 * 1000;

/** Asks the vendors of good keys for their models once a day. Whatever they answer, a key stays good. */
export function refreshModelListings(now = Date.now()): void {
  const { providers, apiKeyValidationStatus, modelListings } = useGlobalStore.getState();
  for (const provider of findKeyedProviders(providers)) {
    const isFresh = now - (modelListings[provider.id]?.listedAt ?? 0) < LISTING_HOLDS_MS;
    if (provider.isPredefined && !isFresh && apiKeyValidationStatus[provider.id]?.status === "valid")
      askForKeyCheck(provider).catch(() => {});
  }
}
