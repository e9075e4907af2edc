import type { DiscoveredModel, DiscoveryResult, ProviderModel } from "../../../contract";

/** Why a provider's models couldn't be listed, in the host's words. */
class ModelDiscoveryError extends Error {
  override name = "ModelDiscoveryError";
  readonly status?: number;
  readonly url?: string;
  /** the provider answers, but doesn't offer a list */
  readonly unsupported?: boolean;

  /** the provider doesn't take the key */
  readonly isRefused?: boolean;

  constructor({ error, status, url, unsupported, isRefused }: Partial<DiscoveryResult>) {
    super(error || "Model discovery failed");
    Object.assign(this, { status, url, unsupported, isRefused });
  }
}

/**
 * Asks the host for the models behind an address. Each carries the address that really answered. Where the user asks,
 * a server of this machine is connected whoever runs it.
 */
export async function discoverProviderModels(
  endpoint: string,
  apiKey?: string,
  isUsers?: boolean,
): Promise<ProviderModel[]> {
  const discover = window.hostAPI?.discoverModels;
  if (!discover) throw new Error("Model discovery is unavailable");
  const answer = await discover(endpoint, apiKey, isUsers);
  if (!answer.ok) throw new ModelDiscoveryError(answer);
  return (answer.models ?? []).map((model) => toProviderModel(model, answer.endpoint));
}

export const toProviderModel = (
  { id: name, displayName, ...told }: DiscoveredModel,
  apiEndpoint: string,
): ProviderModel => ({
  ...told,
  id: crypto.randomUUID(),
  name,
  displayName: displayName || name,
  apiEndpoint,
  supportsReasoningEffort: told.capabilities?.supportsReasoning,
  reasoning_effort: "high",
  isPredefined: false,
  isManual: false,
});
