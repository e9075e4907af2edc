import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import type { StoreAccess } from "../state";

/** The service name of the web search key in the vault. The store only knows whether there is a key. */
export const WEB_SEARCH_SERVICE = "braveSearch";

export interface WebSearchKeyActions {
  /** rejects if the key wasn't stored */
  setBraveSearchApiKey(key: string): Promise<void>;
  clearBraveSearchApiKey(): Promise<void>;
}

export function createWebSearchKeyActions({ set }: StoreAccess): WebSearchKeyActions {
  async function change(action: "save" | "clear", write: (vault: Window["storeAPI"]) => Promise<void>) {
    const vault = getStoreApi();
    if (!vault) throw new Error("Store not available");
    try {
      await write(vault);
    } catch (error) {
      logger.warn(
        LogCategory.STORE_SYNC,
        `[useGlobalStore] Failed to ${action} Brave Search API key: {}`,
        String(error),
      );
      throw error;
    }
    set({ hasBraveSearchApiKey: action === "save" });
  }
  return {
    setBraveSearchApiKey: (key) => change("save", (vault) => vault.setServiceApiKey(WEB_SEARCH_SERVICE, key)),
    clearBraveSearchApiKey: () => change("clear", (vault) => vault.deleteServiceApiKey(WEB_SEARCH_SERVICE)),
  };
}
