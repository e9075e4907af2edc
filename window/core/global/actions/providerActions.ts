/*
 * Keeps the list of providers, their API keys and the loaded model listings consistent with the
 * presets chosen from them. Loading or syncing a list also attaches the keys and reconciles the
 * presets, and editing a model refreshes the helper preset if it uses that model. Keys are written
 * to the vault only when a list is loaded through setProviders, not when one arrives from another
 * window. Edits of a provider or model that change nothing return before the state is set.
 */
import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../../contract";
import {
  catalogBudgetFields,
  isSamePresetIdentity,
  type ModelListing,
  type ModelListings,
  withModelListings,
  withModelSettings,
} from "../../../catalogue";
import { useAuthStore } from "../../account/accountStore";
import { stripApiKey } from "../../media/mediaCapabilities";
import { getStoreApi } from "../../settings/host";
import { isSameValue } from "../isSameValue";
import { persistMergeModelPreset, persistReconciledPresets } from "../presets/persistPresets";
import { reconcilePresets, resolvePresetFromProviders } from "../presets/reconcilePresets";
import { attachApiKeys, collectApiKeys, isBlank } from "../providers/apiKeys";
import { scheduleBudgetPush } from "../providers/liveBudgets";
import { mergeProviderLists } from "../providers/mergeProviders";
import type { StoreAccess } from "../state";

/** The providers and their models. The store sends each change to the host. */
export interface ProviderActions {
  addProvider(provider: ModelProvider): void;
  removeProvider(providerId: string): void;
  /** merges a loaded list into the current one; never removes a provider */
  setProviders(providers: ModelProvider[]): void;
  /** takes over the list that another window has stored */
  applyProvidersFromSync(providers: ModelProvider[]): void;
  updateProviderFields(providerId: string, fields: Partial<ModelProvider>): void;
  updateModelOnProvider(providerId: string, modelId: string, patch: Partial<ProviderModel>): void;
  setModelListing(providerId: string, listing: ModelListing): void;
  /** takes over the listings that another window has stored */
  applyModelListings(listings: ModelListings): void;
}

const DEFAULT_NAME = "Custom Provider";

export function createProviderActions({ get, set }: StoreAccess): ProviderActions {
  const withChanged = (changed: ModelProvider): ModelProvider[] =>
    get().providers.map((provider) => (provider.id === changed.id ? changed : provider));

  // A new listing replaces the provider's earlier one as a whole, while those of other providers
  // stay. The provider list is rebuilt in the same step because its models depend on the listings.
  const applyModelListings = (listings: ModelListings): void => {
    const modelListings = { ...get().modelListings, ...listings };
    if (!isSameValue(modelListings, get().modelListings))
      set({ modelListings, providers: withModelListings(get().providers, modelListings) });
  };

  return {
    applyModelListings,

    setModelListing: (providerId, listing) => {
      // Has to run before the write below, which stores the whole map from the state and not just
      // this listing.
      applyModelListings({ [providerId]: listing });
      getStoreApi()
        ?.set("modelListings", get().modelListings)
        .catch(() => {});
    },

    addProvider: (provider) => {
      const { providers } = get();
      // Only used for a blank name. Predefined providers don't count: with two custom ones
      // present, the next is called Custom Provider 3.
      const number = providers.filter(({ isPredefined }) => !isPredefined).length + 1;
      const name = provider.name?.trim() ? provider.name : `${DEFAULT_NAME} ${number}`;
      set({ providers: [...providers, { ...provider, name }] });
    },

    removeProvider: (providerId) => set({ providers: get().providers.filter(({ id }) => id !== providerId) }),

    setProviders: (incoming) => {
      const state = get();
      // Each step needs the result of the one before: the merged list yields the keys, the keys go
      // onto the providers, and the presets are checked against those.
      const merged = mergeProviderLists(state.providers, incoming);
      const providerApiKeys = collectApiKeys(merged, state.providerApiKeys);
      const providers = attachApiKeys(merged, providerApiKeys);
      const presets = reconcilePresets(state, providers, useAuthStore.getState().unlimitedTier);
      set({ providers, providerApiKeys, ...presets });
      persistReconciledPresets(state, presets);

      const vault = getStoreApi();
      if (!vault) return;
      for (const [id, key] of Object.entries(providerApiKeys)) vault.setApiKey(id, key).catch(() => {});
      // A key that was filled before and has no value now is deleted from the vault too, or it
      // would remain there.
      for (const [id, key] of Object.entries(state.providerApiKeys))
        if (!isBlank(key) && !providerApiKeys[id]) vault.deleteApiKey(id).catch(() => {});
    },

    applyProvidersFromSync: (stored) => {
      const state = get();
      const providers = attachApiKeys(stored, state.providerApiKeys);
      const presets = reconcilePresets(state, providers, useAuthStore.getState().unlimitedTier);
      // An identical list ends here, so that taking over a stored list doesn't cause a change of
      // its own.
      if (Object.keys(presets).length === 0 && isSameValue(providers, state.providers)) return;
      set({ providers, ...presets });
      persistReconciledPresets(state, presets);
    },

    updateProviderFields: (providerId, fields) => {
      const provider = get().providers.find(({ id }) => id === providerId);
      if (!provider) return;
      const changed = { ...provider, ...fields };
      const { apiEndpoint } = fields;
      // Models without an endpoint or with the provider's old one move along; a model with a
      // different endpoint of its own keeps it. If the provider goes from A to B, a model on A
      // gets B and one on C stays on C.
      if (apiEndpoint !== undefined && apiEndpoint !== provider.apiEndpoint)
        changed.models = changed.models.map((model) =>
          !model.apiEndpoint || model.apiEndpoint === provider.apiEndpoint
            ? { ...model, apiEndpoint }
            : model,
        );
      if (isSameValue(changed, provider)) return;
      set({ providers: withChanged(changed) });
    },

    updateModelOnProvider: (providerId, modelId, patch) => {
      const provider = get().providers.find(({ id }) => id === providerId);
      const model = provider?.models.find(({ id }) => id === modelId);
      if (!provider || !model) return;
      const changed = { ...model, ...patch };
      if (isSameValue(changed, model)) return;
      const models = provider.models.map((known) => (known === model ? changed : known));
      // The patched models come last, so they win over the list inside the provider that
      // withModelSettings returns.
      const providers = withChanged({ ...withModelSettings(provider, model, patch), models });
      const merge = get().selectedMergeModelPreset;
      if (merge && isSamePresetIdentity(merge, { provider_id: providerId, model_id: modelId })) {
        const selectedMergeModelPreset = withChangedModel(merge, providers, patch.reasoning_effort);
        // Set in one call, so no subscriber sees the new providers with the old preset.
        set({ providers, selectedMergeModelPreset });
        void persistMergeModelPreset(selectedMergeModelPreset);
      } else set({ providers });

      if (
        changed.max_tokens !== model.max_tokens ||
        changed.max_completion_tokens !== model.max_completion_tokens
      )
        scheduleBudgetPush(providerId, modelId, catalogBudgetFields(changed));
    },
  };
}

/** The helper model's preset with the model's new data. */
function withChangedModel(
  merge: ModelPreset,
  providers: ModelProvider[],
  effort: ReasoningEffort | undefined,
): ModelPreset | null {
  const candidate = effort ? { ...merge, reasoning_effort: effort } : merge;
  const resolved = resolvePresetFromProviders(candidate, providers);
  return resolved && stripApiKey(resolved);
}
