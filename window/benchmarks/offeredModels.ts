/*
 * Answers which models can be used, from the providers and key checks in the global store. The
 * hook follows the store for views, while the lookup reads it once and also works outside React.
 */
import { useMemo } from "react";
import type { ModelPreset, ModelProvider } from "../../contract";
import { buildPreset, isProviderValid, mergePresetWithProvider } from "../catalogue";
import { useGlobalStore } from "../core";

export function useOfferedModels(): { providers: ModelProvider[]; names: string[] } {
  const all = useGlobalStore((state) => state.providers);
  const validation = useGlobalStore((state) => state.apiKeyValidationStatus);
  return useMemo(() => {
    const providers = all.filter((provider) => isProviderValid(validation, provider));
    const names = providers.flatMap(({ models }) => models.map(({ name }) => name)).filter(Boolean);
    // Two providers can offer the same name, which is then listed once.
    return { providers, names: [...new Set(names)] };
  }, [all, validation]);
}

/** Finds the first of the names that a provider offers. Providers with a valid key are preferred. */
export function findPreset(names: string[] = []): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const offered = providers.filter((provider) => isProviderValid(apiKeyValidationStatus, provider));
  // The order of names outranks the validity of keys: an earlier name wins even if only a provider
  // without a valid key has it.
  for (const name of names)
    for (const provider of [...offered, ...providers]) {
      const model = provider.models.find((one) => one.name === name);
      if (model) return mergePresetWithProvider(providers, buildPreset(provider, model));
    }
  return null;
}
