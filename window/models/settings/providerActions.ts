import type { ModelProvider, ProviderModel } from "../../../contract";
import { useGlobalStore } from "../../core";

/** Adds a provider of the user's own, still without an address, and answers its id. */
export function addCustomProvider(): string {
  const id = crypto.randomUUID();
  const provider = {
    id,
    name: "",
    apiKey: "",
    apiEndpoint: "",
    models: [],
    isPredefined: false,
    isLocal: false,
  };
  useGlobalStore.getState().addProvider(provider);
  return id;
}

/** Its key and what was found out about it go too: nothing else would ever clear them away. */
export function deleteProvider(providerId: string): void {
  const { apiKeyValidationStatus, setApiKeyValidationStatus, removeProviderApiKey, removeProvider } =
    useGlobalStore.getState();
  const { [providerId]: _, ...states } = apiKeyValidationStatus;
  removeProviderApiKey(providerId);
  setApiKeyValidationStatus(states);
  removeProvider(providerId);
}

function changeModels(provider: ModelProvider, models: ProviderModel[]): void {
  const { providers, setProviders } = useGlobalStore.getState();
  setProviders(providers.map((each) => (each.id === provider.id ? { ...each, models } : each)));
}

const addedHere = new Set<string>();

/** Whether this window has added the model. The others show it too, but must leave the focus where it is. */
export const wasAddedHere = (modelId: string): boolean => addedHere.has(modelId);

/** Adds a model for the user to describe; the provider's table then leads to it. */
export function addModel(provider: ModelProvider): void {
  const id = crypto.randomUUID();
  addedHere.add(id);
  const { expandedProviders, setExpandedProviders, isAddingModel, setIsAddingModel } =
    useGlobalStore.getState();
  changeModels(provider, [
    ...provider.models,
    {
      id,
      name: "",
      displayName: "",
      ...(provider.isLocal ? { apiEndpoint: provider.apiEndpoint, temperature: 0 } : {}),
      reasoning_effort: "high",
      isPredefined: false,
      isManual: true,
    },
  ]);
  setExpandedProviders({ ...expandedProviders, [provider.id]: true });
  setIsAddingModel({ ...isAddingModel, [provider.id]: true });
}

export function deleteModel(providerId: string, modelId: string): void {
  const provider = useGlobalStore.getState().providers.find(({ id }) => id === providerId);
  if (provider)
    changeModels(
      provider,
      provider.models.filter(({ id }) => id !== modelId),
    );
}

export function toggleProviderExpanded(providerId: string): void {
  const { expandedProviders, setExpandedProviders } = useGlobalStore.getState();
  setExpandedProviders({ ...expandedProviders, [providerId]: !expandedProviders[providerId] });
}
