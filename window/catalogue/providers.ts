import { isLocalEndpoint, type ModelPreset, type ModelProvider } from "../../contract";

const DEMO_PROVIDER_ID = "demo";

export const isLocalProvider = (provider: ModelProvider): boolean =>
  provider.isLocal === true ||
  isLocalEndpoint(provider.apiEndpoint) ||
  provider.models.some((model) => isLocalEndpoint(model.apiEndpoint));

export const isDemoProvider = (provider: ModelProvider): boolean => provider.id === DEMO_PROVIDER_ID;

type PresetPlace = Partial<Pick<ModelPreset, "provider_id" | "apiEndpoint">>;
export function isLocalPreset(
  preset: PresetPlace | null | undefined,
  providers: readonly ModelProvider[],
): boolean {
  if (!preset) return false;
  const provider = preset.provider_id && providers.find(({ id }) => id === preset.provider_id);
  return provider ? isLocalProvider(provider) : isLocalEndpoint(preset.apiEndpoint);
}

export const hasCustomEndpoint = (provider: ModelProvider): boolean =>
  !provider.isPredefined && Boolean(provider.apiEndpoint);

/** Whether the provider's models can be loaded. `endpoint` may be an address that isn't saved yet. */
export const canFetchModels = (provider: ModelProvider, endpoint = provider.apiEndpoint): boolean =>
  provider.isLocal === true ||
  provider.supportsModelFetch === true ||
  (!provider.isPredefined && Boolean(endpoint));
