/*
 * Connects the host's events with the functions that update the global store. The subscriptions
 * last from mounting to unmounting. A single change is applied by its key, while a finished
 * migration leads to a complete reload.
 */
import { useEffect } from "react";
import { raise } from "../../../bridge";
import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import { applyStoreChange, refreshProviderApiKeys } from "./applyStoreChange";
import { hydrateSettingsStore } from "./hydrateSettingsStore";

/** Follows every change of the host's settings. Only the main window uses this. */
export function useStoreSync(): void {
  useEffect(() => {
    const store = getStoreApi();
    if (!store) {
      logger.info(LogCategory.STORE_SYNC, "storeAPI not available, IPC sync disabled");
      return;
    }
    const unsubscribe = store.onStoreChange((change) => {
      // Since `applyStoreChange` is async, even an applier that throws synchronously ends up here
      // as a rejection.
      applyStoreChange(change).catch((error) =>
        logger.warn(
          LogCategory.STORE_SYNC,
          "Failed to apply the change of {}: {}",
          change.key,
          String(error),
        ),
      );
    });
    const forget = window.hostAPI.onMigrationCompleted(() => void readAgainAfterMigration());
    return () => {
      unsubscribe();
      forget();
    };
  }, []);
}

async function readAgainAfterMigration(): Promise<void> {
  logger.info(LogCategory.STORE_SYNC, "Migration completed, re-fetching API keys and store data");
  try {
    // A failed key refresh skips the event below. Failed hydration doesn't, since it is reported
    // as false and not thrown.
    await Promise.all([refreshProviderApiKeys(), hydrateSettingsStore()]);
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to read the API keys after the migration: {}", String(error));
    return;
  }
  raise("migration:revalidate-api-keys");
}
