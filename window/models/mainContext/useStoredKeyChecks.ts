import { useEffect } from "react";
import { raise } from "../../bridge";
import { useGlobalStore, useProviders } from "../../core";
import { checkUntold, hasUncheckedKey, refreshModelListings, revalidateStoredKeys } from "../keys/storedKeys";

const REVALIDATE = "migration:revalidate-api-keys";

/** Another window that has stored a key usually stores the result of its own check within this time. */
const TOLD_WITHIN_MS = 5000;

/** Checks the stored keys on request, and once after the start if any isn't known to work. */
export function useStoredKeyChecks(isHydrated: boolean): void {
  useEffect(() => {
    window.addEventListener(REVALIDATE, revalidateStoredKeys);
    return () => window.removeEventListener(REVALIDATE, revalidateStoredKeys);
  }, []);
  useEffect(() => {
    const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
    if (isHydrated && hasUncheckedKey(providers, apiKeyValidationStatus)) raise(REVALIDATE);
    if (isHydrated) refreshModelListings();
  }, [isHydrated]);
  const providers = useProviders();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change restarts the pause
  useEffect(() => {
    if (!isHydrated) return;
    const pause = setTimeout(checkUntold, TOLD_WITHIN_MS);
    return () => clearTimeout(pause);
  }, [isHydrated, providers]);
}
