import type { KeyCheckResult, ModelProvider } from "../../../contract";
import { compareWithCatalogue } from "../../catalogue";
import { useGlobalStore } from "../../core";
import { toProviderModel } from "../discovery/discoverProviderModels";

/**
 * Asks the host to check a key. That also loads the vendor's list of models, which shows which models of the
 * catalogue are retired.
 */
export async function askForKeyCheck({
  id,
  name,
  apiKey,
  apiEndpoint,
}: ModelProvider): Promise<KeyCheckResult> {
  const result = await window.hostAPI.listModels(name, apiKey, apiEndpoint);
  const { providers, modelListings, setModelListing } = useGlobalStore.getState();
  // The list is dropped if the key has changed meanwhile: another key may see other models.
  const isSameKey = providers.some((provider) => provider.id === id && provider.apiKey === apiKey);
  if (result.ok && result.models?.length && isSameKey) {
    const listed = result.models.map((model) => toProviderModel(model, apiEndpoint));
    setModelListing(id, compareWithCatalogue(id, listed, modelListings[id]));
  }
  return result;
}
