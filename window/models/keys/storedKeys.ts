import type { ModelProvider } from "../../../contract";
import { canFetchModels, type KeyValidationStates } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { askForKeyCheck } from "./askForKeyCheck";
import { validateApiKey } from "./typedKeys";

/**
 * Providers whose models come from the catalogue. Their keys need a check of their own. For all other
 * providers, loading the list of models proves the key.
 */
const findKeyedProviders = (providers: readonly ModelProvider[]): ModelProvider[] =>
  providers.filter((provider) => !canFetchModels(provider) && provider.apiKey.trim());

export const hasUncheckedKey = (providers: readonly ModelProvider[], states: KeyValidationStates): boolean =>
  findKeyedProviders(providers).some(({ id }) => states[id]?.status !== "valid");

/** Checks every stored key again that isn't known to be good: a refusal may have been temporary. */
export function revalidateStoredKeys(): void {
  const { providers, apiKeyValidationStatus, updateApiKeyValidationStatus } = useGlobalStore.getState();
  for (const { id } of findKeyedProviders(providers)) {
    const { status } = apiKeyValidationStatus[id] ?? { status: "idle" };
    if (status === "valid" || status === "loading") continue;
    // With `isOutage`, the key may be used until the check says otherwise.
    if (status === "idle") updateApiKeyValidationStatus(id, { status, isOutage: true });
    void validateApiKey(id, false);
  }
}

/**
 * Checks new providers that another window has stored without the result of a check. The window may have been
 * closed before its check ended.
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

/** Loads the vendors' lists of models once a day. A failure doesn't change the state of a key. */
export function refreshModelListings(now = Date.now()): void {
  const { providers, apiKeyValidationStatus, modelListings } = useGlobalStore.getState();
  for (const provider of findKeyedProviders(providers)) {
    const isFresh = now - (modelListings[provider.id]?.listedAt ?? 0) < LISTING_HOLDS_MS;
    if (provider.isPredefined && !isFresh && apiKeyValidationStatus[provider.id]?.status === "valid")
      askForKeyCheck(provider).catch(() => {});
  }
}
