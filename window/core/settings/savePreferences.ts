import { isRecord, type StoredPreferences } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";
import { inOrder } from "./inOrder";

const unwritten = new Set<StoredPreferences>();

/** Merges the fields into the stored preferences. Returns whether they were stored. */
export async function savePreferences(patch: StoredPreferences): Promise<boolean> {
  const store = getStoreApi();
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save preferences");
    return false;
  }
  unwritten.add(patch);
  try {
    await inOrder("preferences", () => store.merge("preferences", { ...patch }));
    return true;
  } catch (error) {
    logger.error(LogCategory.STORE_SYNC, "Failed to save preferences: {}", String(error));
    return false;
  } finally {
    unwritten.delete(patch);
  }
}

export const savePreference = <Name extends keyof StoredPreferences>(
  name: Name,
  value: StoredPreferences[Name],
): Promise<boolean> => savePreferences({ [name]: value });

/** The host's preferences, with the changes that this window is still writing. */
export const withUnwrittenPreferences = (stored: unknown): StoredPreferences =>
  Object.assign({}, isRecord(stored) ? stored : {}, ...unwritten);
