/*
 * Builds the window's settings store from an initial state and groups of actions, and connects it
 * with storage and the account. The groups share the same get and set, so each works on the
 * current state of the whole store. One subscription hands over changed provider lists for
 * storing, whichever action changed them. The other has the presets reconciled when the account's
 * tier changes.
 */
import { create } from "zustand";
import { subscribeWithSelector } from "zustand/middleware";
import { useAuthStore } from "../account/accountStore";
import { createApiKeyActions } from "./actions/apiKeyActions";
import { createCodeMapActions } from "./actions/codeMapActions";
import { createInterfaceActions } from "./actions/interfaceActions";
import { createMediaRejectionActions } from "./actions/mediaRejectionActions";
import { createPresetActions } from "./actions/presetActions";
import { createProviderActions } from "./actions/providerActions";
import { createSharedFlagActions } from "./actions/sharedFlagActions";
import { createSubagentActions } from "./actions/subagentActions";
import { createSwitchActions } from "./actions/switchActions";
import { createVoiceActions } from "./actions/voiceActions";
import { createWebSearchKeyActions } from "./actions/webSearchKeyActions";
import { createInitialState } from "./initialState";
import type { GlobalStore, StoreAccess } from "./state";
import { storeProviders } from "./sync/storedProviders";

/**
 * The window's settings. Actions change the state at once and then write it to the host. If that fails, the
 * error is logged and the state stays changed.
 */
export const useGlobalStore = create<GlobalStore>()(
  subscribeWithSelector((set, get) => {
    const access: StoreAccess = { get, set };
    // Everything ends up in one flat object, where a later spread replaces an earlier member of
    // the same name, so names must be unique across the groups.
    return {
      ...createInitialState(),
      ...createApiKeyActions(access),
      ...createCodeMapActions(access),
      ...createInterfaceActions(access),
      ...createMediaRejectionActions(access),
      ...createPresetActions(access),
      ...createProviderActions(access),
      ...createSharedFlagActions(access),
      ...createSubagentActions(access),
      ...createSwitchActions(access),
      ...createVoiceActions(access),
      ...createWebSearchKeyActions(access),
    };
  }),
);

useGlobalStore.subscribe(({ providers }, before) => {
  // The comparison is by identity: a list changed in place would not be stored, and changes of
  // other fields are ignored.
  if (providers !== before.providers) storeProviders(providers);
});

// The default hosted model depends on the account's tier.
useAuthStore.subscribe((account, before) => {
  if (account.unlimitedTier !== before.unlimitedTier) useGlobalStore.getState().reconcilePresetsForAuthTier();
});
