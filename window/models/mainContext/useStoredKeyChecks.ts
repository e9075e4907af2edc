import { useEffect } from "react";
import { useGlobalStore } from "../../core";
import { hasUncheckedKey, refreshModelListings, revalidateStoredKeys } from "../keys/storedKeys";

const REVALIDATE = "migration:revalidate-api-keys";

/** Checks the vault's keys when someone asks for it, and once after the start when one was never checked. */
export function useStoredKeyChecks(isHydrated: boolean): void {
  useEffect(() => {
    window.addEventListener(REVALIDATE, revalidateStoredKeys);
    return () => window.removeEventListener(REVALIDATE, revalidateStoredKeys);
  }, []);
  useEffect(() => {
    const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
    if (isHydrated && hasUncheckedKey(providers, apiKeyValidationStatus))
      window.dispatchEvent(new CustomEvent(REVALIDATE));
    if (isHydrated) refreshModelListings();
  }, [isHydrated]);
}
