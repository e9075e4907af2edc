import { setTimeout as pause } from "node:timers/promises";
import {
  isChatModel,
  isLocalEndpoint,
  isNamingModelEligible,
  type ModelPreset,
  type ModelProvider,
  type ProviderModel,
  type UnusableHelper,
} from "../../../contract";
import { providerFetch } from "../../models/providerFetch";
import type { MapServices } from "../services";

export type NamingModel =
  { preset: ModelPreset; unusable?: undefined } | { preset?: undefined; unusable: UnusableHelper | null };

const REPORT_WAIT_MS = 10_000;
const PROBE_MS = 1500;

/**
 * Finds the model that gives names to the areas of the code map. This is the model that the user chose for it, or else
 * the model for small tasks.
 */
export async function findNamingModel(services: MapServices, signal?: AbortSignal): Promise<NamingModel> {
  const { hostModels, settings, vault } = services;
  const chosen = settings.preferences().codeMapSettings.namingModel;
  const storedKey = (id: string) => (vault.failure ? undefined : vault.providerKey(id));
  const providerOf = (wanted: string) => hostModels.providers().find(({ id }) => id === wanted);
  // Vantre's windows tell the host which models there are, which can take some seconds after a start.
  const isAwaited = () =>
    chosen ? !providerOf(chosen.provider_id) && storedKey(chosen.provider_id) : !hostModels.isHelperTold();
  for (const until = Date.now() + REPORT_WAIT_MS; isAwaited() && Date.now() < until; )
    await pause(100, null, { signal });

  // If the chosen model can't be used, no other replaces it.
  const helper = chosen ? undefined : hostModels.helper();
  const selection = chosen ?? helper;
  if (!selection) return { unusable: null };
  const provider = providerOf(selection.provider_id);
  const model = provider?.models.find(({ id }) => id === selection.model_id);
  const unusable = (reason: UnusableHelper["reason"]): NamingModel => ({
    unusable: {
      source: chosen ? "naming_model" : "helper",
      reason,
      provider: provider?.name ?? helper?.provider ?? selection.provider_id,
      model: model?.displayName || model?.name || helper?.model || selection.model_id,
    },
  });
  const preset = helper ?? (provider && model && presetOf(provider, model));
  if (!preset) return unusable(provider ? "model_not_found" : "provider_not_found");
  if (model && !isChatModel(model)) return unusable("not_chat_model");
  if (chosen && provider && model && !isNamingModelEligible(provider, model)) return unusable("not_eligible");
  if (provider?.isLocal || isLocalEndpoint(preset.apiEndpoint))
    return (await answers(preset.apiEndpoint)) ? { preset } : unusable("not_reachable");
  return preset.apiKey || provider?.apiKey || storedKey(preset.provider_id)
    ? { preset }
    : unusable("api_key_removed");
}

const presetOf = (
  provider: ModelProvider,
  { id, name, apiEndpoint, ...model }: ProviderModel,
): ModelPreset => ({
  ...model,
  provider_id: provider.id,
  model_id: id,
  name: `${provider.name} ${name}`,
  provider: provider.name,
  model: name,
  apiEndpoint: provider.apiEndpoint || apiEndpoint || "",
  useResponsesAPI: provider.name === "OpenAI",
  isVantreProvider: provider.isVantreProvider,
});

/** Whether a server answers at this address, even if only with an error. */
async function answers(endpoint: string): Promise<boolean> {
  try {
    const address = endpoint.includes("://") ? endpoint : `http://${endpoint}`;
    const response = await providerFetch(`${address.replace(/\/$/, "")}/models`, {
      signal: AbortSignal.timeout(PROBE_MS),
    });
    await response.body?.cancel();
    return true;
  } catch {
    return false;
  }
}
