/*
 * Writes the outcome of model refreshes into the global store. Each result carries the key of its
 * request, and it counts only while the provider still yields that same key. Accepted results are
 * merged into a new provider list, which is stored first; the addresses that worked follow in a
 * second step. If no result is accepted, the store isn't touched.
 */
import type { ModelProvider } from "../../../contract";
import { hasCustomEndpoint, isManualModel, withListedModels } from "../../catalogue";
import { LogCategory, logger, useGlobalStore } from "../../core";
import { sortModelsByName, withKnownIds } from "./listedModels";
import { currentRefreshKey, type ModelRefreshResult } from "./refreshProviderModels";

export type ModelRefreshResults = ReadonlyMap<string, ModelRefreshResult>;

/**
 * Puts discovered models into a provider list. A result is dropped if the provider's address or key has
 * changed since the request.
 */
function applyModelRefreshResults(
  providers: readonly ModelProvider[],
  results: ModelRefreshResults,
  now = Date.now(),
): { providers: ModelProvider[]; wrote: boolean } {
  // Tells whether at least one result was accepted, so that the caller can skip the store when
  // nothing changed.
  let wrote = false;
  const merged = providers.map((provider) => {
    const result = results.get(provider.id);
    if (!result) return provider;
    // The current key is undefined once the provider has no list to request, so a result is
    // dropped in that case too.
    if (currentRefreshKey(provider) !== result.key) {
      logInfo(`Discarding result for ${nameOf(provider)} — endpoint or key changed mid-flight`);
      return provider;
    }
    wrote = true;
    return withResult(provider, result, now);
  });
  return { providers: merged, wrote };
}

function withResult(
  provider: ModelProvider,
  { discovered, resolvedEndpoint }: ModelRefreshResult,
  now: number,
): ModelProvider {
  // The hosted provider's models are replaced as a whole: no sorting, no merging with known models
  // and no change of address.
  if (provider.id === "vantre") return { ...provider, models: discovered, modelsRefreshedAt: now };
  const listed = new Set(discovered.map(({ name }) => name));
  // Needed only for the log. The user's own models are left out, since their absence from the
  // server's list means nothing.
  const dropped = provider.models.filter((model) => !isManualModel(model) && !listed.has(model.name));
  if (dropped.length > 0) {
    const names = dropped.map(({ name }) => name).join(", ");
    logInfo(`Provider ${nameOf(provider)} dropped models no longer listed by endpoint: ${names}`);
  }
  // A missing or empty resolved address keeps the present one.
  const apiEndpoint = resolvedEndpoint || provider.apiEndpoint;
  if (apiEndpoint !== provider.apiEndpoint)
    logInfo(`Provider ${nameOf(provider)} endpoint healed: ${provider.apiEndpoint} -> ${apiEndpoint}`);
  // Only providers with a custom endpoint are sorted by name; the others keep the order in which
  // the models were discovered.
  const models = hasCustomEndpoint(provider) ? sortModelsByName(discovered) : discovered;
  return {
    ...provider,
    apiEndpoint,
    ...withListedModels(provider, withKnownIds(provider.models, models)),
    modelsRefreshedAt: now,
  };
}

/** Stores discovered models in the window's settings. Returns false when every result was out of date. */
export function storeModelRefreshResults(results: ModelRefreshResults, now?: number): boolean {
  const store = useGlobalStore.getState();
  const { providers, wrote } = applyModelRefreshResults(store.providers, results, now);
  if (!wrote) return false;
  store.setProviders(providers);
  // Has to follow `setProviders`, because it reads the stored list again and compares keys with
  // what is there now.
  healProviderEndpoints(results);
  // Goes through every result, including those that were dropped, as soon as one of them was
  // accepted.
  for (const id of results.keys()) store.clearMediaRejectionsForProvider(id);
  return true;
}

/** `setProviders` keeps the old address of a known provider, so the address that worked is stored separately. */
function healProviderEndpoints(results: ModelRefreshResults): void {
  const { providers, updateProviderFields } = useGlobalStore.getState();
  for (const provider of providers) {
    const result = results.get(provider.id);
    if (result?.resolvedEndpoint && currentRefreshKey(provider) === result.key)
      updateProviderFields(provider.id, { apiEndpoint: result.resolvedEndpoint });
  }
}

const nameOf = ({ name, id }: ModelProvider): string => `"${name}" (${id})`;

const logInfo = (text: string): void => logger.info(LogCategory.RENDERER, `[ModelRefresh] ${text}`);
