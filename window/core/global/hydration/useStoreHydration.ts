import { useEffect, useState } from "react";
import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import { hydrateSettingsStore } from "./hydrateSettingsStore";

export interface StoreHydration {
  /** loading has ended, even if some settings couldn't be read */
  isHydrated: boolean;
  /** false if the window uses its own stored settings */
  useHostStore: boolean;
}

/** Loads the settings from the host's store, once. Only the main window uses this. */
export function useStoreHydration(): StoreHydration {
  const [state, setState] = useState<StoreHydration>({ isHydrated: false, useHostStore: false });
  useEffect(() => {
    let isMounted = true;
    const tell = (change: Partial<StoreHydration>) => {
      if (isMounted) setState((before) => ({ ...before, ...change }));
    };
    void (async () => {
      const useHostStore = await isHostStoreInUse();
      tell({ useHostStore });
      if (isMounted && useHostStore) await hydrateSettingsStore();
      tell({ isHydrated: true });
    })();
    return () => {
      isMounted = false;
    };
  }, []);
  return state;
}

async function isHostStoreInUse(): Promise<boolean> {
  const store = getStoreApi();
  if (!store) {
    logger.info(LogCategory.STORE_SYNC, "storeAPI not available, using localStorage fallback");
    return false;
  }
  try {
    return (await store.getMigrationVersion()) >= 1;
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to check migration version: {}", String(error));
    return false;
  }
}
