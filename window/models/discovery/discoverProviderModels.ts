import type { DiscoveredModel, DiscoveryResult, ProviderModel } from "../../../contract";

/** Why a provider's models couldn't be listed, in the host's words. */
class ModelDiscoveryError extends Error {
  override name = "ModelDiscoveryError";
  readonly status?: number;
  readonly url?: string;
  /** the provider responds, but offers no list of models */
  readonly unsupported?: boolean;

  /** the provider rejected the key */
  readonly isRefused?: boolean;

  constructor({ error, status, url, unsupported, isRefused }: Partial<DiscoveryResult>) {
    super(error || "Model discovery failed");
    Object.assign(this, { status, url, unsupported, isRefused });
  }
}

/**
 * Asks the host for a server's models. Their `apiEndpoint` is the address that worked, which can differ from
 * `endpoint`. `isUsers`: the user asked for it, so a server on this machine is used even if another account
 * runs it.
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
