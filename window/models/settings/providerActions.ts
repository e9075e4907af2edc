import type { ModelProvider, ProviderModel } from "../../../contract";
import { withoutModel } from "../../catalogue";
import { useGlobalStore } from "../../core";

/** Adds a custom provider, still without an address, and returns its id. */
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

/** Also removes the provider's key and check result, which nothing else would clean up. */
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

/** Whether this window has added the model. Only this window moves the focus to it. */
export const wasAddedHere = (modelId: string): boolean => addedHere.has(modelId);

/** Adds an empty model for the user to fill in, and has the provider's table show it. */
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
  const { providers, setProviders } = useGlobalStore.getState();
  setProviders(providers.map((each) => (each.id === providerId ? withoutModel(each, modelId) : each)));
}

export function toggleProviderExpanded(providerId: string): void {
  const { expandedProviders, setExpandedProviders } = useGlobalStore.getState();
  setExpandedProviders({ ...expandedProviders, [providerId]: !expandedProviders[providerId] });
}
