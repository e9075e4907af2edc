import { useEffect } from "react";
import { raise } from "../../bridge";
import { useGlobalStore, useProviders } from "../../core";
import { checkUntold, hasUncheckedKey, refreshModelListings, revalidateStoredKeys } from "../keys/storedKeys";

const REVALIDATE = "migration:revalidate-api-keys";

/** The window in which a key is typed has mostly told the result by then. */
const TOLD_WITHIN_MS = 5000;

/** Checks the vault's keys when someone asks for it, and once after the start when one was never checked. */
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: a pause after each change
  useEffect(() => {
    if (!isHydrated) return;
    const pause = setTimeout(checkUntold, TOLD_WITHIN_MS);
    return () => clearTimeout(pause);
  }, [isHydrated, providers]);
}
