import type { ModelProvider, ProviderModel } from "../../../contract";
import { canFetchModels } from "../../catalogue";
import { discoverProviderModels } from "./discoverProviderModels";
import { hostedCatalogueModels } from "./listedModels";

export interface ModelRefreshResult {
  /** provider, address and key of the request, to notice later whether they have changed */
  key: string;
  discovered: ProviderModel[];
  /** the address that worked */
  resolvedEndpoint?: string;
}

interface RefreshTarget {
  endpoint: string;
  apiKey?: string;
}

/** Where to request a provider's models; undefined when the provider has no list to request. */
function modelRefreshTarget(provider: ModelProvider): RefreshTarget | undefined {
  const { apiEndpoint: endpoint, apiKey, isLocal } = provider;
  if (!endpoint || !canFetchModels(provider, endpoint)) return undefined;
  return { endpoint, ...(apiKey && !isLocal ? { apiKey } : {}) };
}

const modelRefreshKey = (providerId: string, endpoint: string, apiKey?: string): string =>
  JSON.stringify([providerId, endpoint, apiKey || ""]);

export function currentRefreshKey(provider: ModelProvider): string | undefined {
  const target = modelRefreshTarget(provider);
  return target && modelRefreshKey(provider.id, target.endpoint, target.apiKey);
}

const pending = new Map<string, Promise<ProviderModel[]>>();

/**
 * Loads the models that a provider lists; undefined when there are none. Equal calls at the same time send
 * only one request.
 */
export async function refreshProviderModels(
  provider: ModelProvider,
  isUsers = false,
): Promise<ModelRefreshResult | undefined> {
  const target = modelRefreshTarget(provider);
  if (!target) return undefined;
  const key = modelRefreshKey(provider.id, target.endpoint, target.apiKey);
  const asked = `${isUsers} ${key}`;
  let discovery = pending.get(asked);
  if (!discovery) {
    discovery = discoverProviderModels(target.endpoint, target.apiKey, isUsers).finally(() =>
      pending.delete(asked),
    );
    pending.set(asked, discovery);
  }
  const discovered = await discovery;
  // The hosted service's list only proves that address and key work. The models come from the catalogue.
  if (provider.id === "vantre") return { key, discovered: hostedCatalogueModels(provider) };
  const [first] = discovered;
  return first && { key, discovered, resolvedEndpoint: first.apiEndpoint };
}
