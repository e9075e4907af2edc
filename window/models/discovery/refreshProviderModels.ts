import type { ModelProvider, ProviderModel } from "../../../contract";
import { canFetchModels } from "../../catalogue";
import { discoverProviderModels } from "./discoverProviderModels";
import { hostedCatalogueModels } from "./listedModels";

export interface ModelRefreshResult {
  /** tells later whether the provider still is what was asked */
  key: string;
  discovered: ProviderModel[];
  /** the address that answered */
  resolvedEndpoint?: string;
}

interface RefreshTarget {
  endpoint: string;
  apiKey?: string;
}

/** Where to ask for a provider's models; nothing for one that can't be asked. */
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

/** Whoever asks for the same list at the same time shares one discovery. Nothing when no model is listed. */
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
  // Its list only proves that address and key work.
  if (provider.id === "vantre") return { key, discovered: hostedCatalogueModels(provider) };
  const [first] = discovered;
  return first && { key, discovered, resolvedEndpoint: first.apiEndpoint };
}
