/*
 * Keeps the providers' API keys in the window's state and passes changes on to the host's vault.
 * An edit changes the state first, and the vault follows without being awaited; where `keepKeys`
 * does the writing, a refusal shows up later as a text in `keysNotKept`. While that text is set,
 * `takeVaultKeys` holds on to keys that the vault lacks and writes them again.
 */
import type { ApiKeyValidationState, KeyValidationStates } from "../../../catalogue";
import { getHostErrorMessage } from "../../errors/readErrors";
import { getStoreApi } from "../../settings/host";
import { saveDefaultMainModelPreset } from "../../settings/storedModelChoice";
import { isSameValue } from "../isSameValue";
import { persistMergeModelPreset } from "../presets/persistPresets";
import { attachApiKeys, isBlank } from "../providers/apiKeys";
import { persistApiKeyValidationStatus } from "../providers/keyValidation";
import type { GlobalState, StoreAccess } from "../state";

/** The providers' API keys, which are stored in the host's vault, and the results of checking them. */
export interface ApiKeyActions {
  updateProviderApiKey(providerId: string, key: string): void;
  setProviderApiKeys(keys: Record<string, string>): void;
  removeProviderApiKey(providerId: string): void;
  /** sets the vault's damaged file aside, and stores the keys of this window in a new one */
  beginKeysAnew(): Promise<void>;
  /** takes over the vault's keys, and stores those that couldn't be stored while its file was damaged */
  takeVaultKeys(stored: Record<string, string>): void;
  setApiKeyValidationStatus(states: KeyValidationStates): void;
  updateApiKeyValidationStatus(providerId: string, state: ApiKeyValidationState): void;
}

export function createApiKeyActions({ get, set }: StoreAccess): ApiKeyActions {
  // `providers` is derived from the keys, so both have to change in the same update.
  const withKeys = (providerApiKeys: Record<string, string>): Partial<GlobalState> => ({
    providerApiKeys,
    providers: attachApiKeys(get().providers, providerApiKeys),
  });

  const keepKeys = (keys: Record<string, string>): void => {
    const vault = getStoreApi();
    if (!vault) return;
    // One refused write is enough to set `keysNotKept`, though the others still run. An empty
    // record counts as success and clears the text.
    Promise.all(Object.entries(keys).map(([id, key]) => vault.setApiKey(id, key))).then(
      () => set({ keysNotKept: null }),
      (error) => set({ keysNotKept: getHostErrorMessage(error) }),
    );
  };

  return {
    beginKeysAnew: async () => {
      try {
        await getStoreApi()?.beginKeysAnew();
        // Runs once the vault has begun anew, and writes all keys of this window; an earlier error
        // text stays until these writes succeed.
        keepKeys(get().providerApiKeys);
      } catch (error) {
        set({ keysNotKept: getHostErrorMessage(error) });
      }
    },

    takeVaultKeys: (stored) => {
      const { keysNotKept, providerApiKeys } = get();
      // After a failed write, with `{alpha: "1", beta: "2"}` here and `{alpha: "9"}` in the vault,
      // just `beta` is refused: the state becomes `{alpha: "9", beta: "2"}` and only `beta` is
      // written. Without a failure, the vault's keys replace those of the window entirely.
      const refused = Object.entries(keysNotKept ? providerApiKeys : {}).filter(
        ([id, key]) => !isBlank(key) && isBlank(stored[id]),
      );
      const keys = { ...stored, ...Object.fromEntries(refused) };
      if (!isSameValue(keys, providerApiKeys)) set(withKeys(keys));
      if (keysNotKept) keepKeys(Object.fromEntries(refused));
    },

    updateProviderApiKey: (providerId, key) => {
      const before = get().apiKeyValidationStatus;
      const apiKeyValidationStatus: KeyValidationStates = { ...before, [providerId]: { status: "idle" } };
      // The key and its idle status go into one update, so the result of checking the old key
      // isn't shown for the new one.
      set({ ...withKeys({ ...get().providerApiKeys, [providerId]: key }), apiKeyValidationStatus });
      keepKeys({ [providerId]: key });
      persistApiKeyValidationStatus(apiKeyValidationStatus, before);
    },

    setProviderApiKeys: (keys) => {
      const before = get().providerApiKeys;
      set(withKeys({ ...keys }));
      const gone = Object.keys(before).filter((id) => !isBlank(before[id]) && isBlank(keys[id]));
      writeKeys(keys, gone).catch(() => {});
    },

    removeProviderApiKey: (providerId) => {
      const { [providerId]: _, ...providerApiKeys } = get().providerApiKeys;
      // Read before `set`, which may null both. A model choice is cleared, and saved as cleared,
      // only if it belongs to the removed provider.
      const { defaultMainModelPreset: main, selectedMergeModelPreset: merge } = get();
      const clearsMain = main?.provider_id === providerId;
      const clearsMerge = merge?.provider_id === providerId;
      set({
        ...withKeys(providerApiKeys),
        ...(clearsMain ? { defaultMainModelPreset: null } : {}),
        ...(clearsMerge ? { selectedMergeModelPreset: null } : {}),
      });
      getStoreApi()
        ?.deleteApiKey(providerId)
        .catch(() => {});
      if (clearsMain) void saveDefaultMainModelPreset(null);
      if (clearsMerge) void persistMergeModelPreset(null);
    },

    setApiKeyValidationStatus: (apiKeyValidationStatus) => {
      // Has to come before `set`, while the store still returns the old states that are passed
      // along.
      persistApiKeyValidationStatus(apiKeyValidationStatus, get().apiKeyValidationStatus);
      set({ apiKeyValidationStatus });
    },

    updateApiKeyValidationStatus: (providerId, state) => {
      const before = get().apiKeyValidationStatus;
      const apiKeyValidationStatus = { ...before, [providerId]: state };
      set({ apiKeyValidationStatus });
      persistApiKeyValidationStatus(apiKeyValidationStatus, before);
    },
  };
}

/** Removes only the keys in `gone`, since another window may have stored a key that this one doesn't know. */
async function writeKeys(keys: Record<string, string>, gone: string[]): Promise<void> {
  const vault = getStoreApi();
  if (!vault) return;
  // Waits for every write and ignores refusals, so one refused key doesn't keep the others from
  // being stored.
  await Promise.allSettled(
    Object.entries(keys)
      .filter(([, key]) => !isBlank(key))
      .map(([id, key]) => vault.setApiKey(id, key)),
  );
  if (gone.length === 0) return;
  const stored = await vault.getAllApiKeys();
  await Promise.allSettled(gone.filter((id) => isBlank(stored[id])).map((id) => vault.deleteApiKey(id)));
}
