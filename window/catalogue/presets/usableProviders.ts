import type { ModelProvider } from "../../../contract";
import { countsAsGood, type KeyValidationStates } from "../keyValidation";
import { hasCustomEndpoint } from "../providers";

/** Whether a local server has a model that can be called. */
export const isEndpointBacked = (provider: ModelProvider): boolean =>
  provider.isLocal === true &&
  provider.models.some(({ name, apiEndpoint }) => Boolean(name && (apiEndpoint || provider.apiEndpoint)));

/** For custom and local servers: whether they have models. Undefined for other providers, which depend on their key. */
function isServerUsable(provider: ModelProvider): boolean | undefined {
  if (provider.isLocal) return isEndpointBacked(provider);
  return hasCustomEndpoint(provider) ? provider.models.length > 0 : undefined;
}

/** Whether the provider's models can be chosen. An unchecked key counts as valid. */
export function isProviderValid(states: KeyValidationStates, provider: ModelProvider): boolean {
  const status = states[provider.id]?.status;
  const isKeyGood = status === "valid" || (status !== "invalid" && Boolean(provider.apiKey?.trim()));
  return isServerUsable(provider) ?? isKeyGood;
}

/** Whether the provider can be used right now. Unlike in `isProviderValid`, an unchecked key doesn't count. */
export const isProviderReady = (states: KeyValidationStates, provider: ModelProvider): boolean =>
  isServerUsable(provider) ?? countsAsGood(states[provider.id]);

export const hasUsableProvider = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  isEntitledToHosted: boolean,
): boolean =>
  providers.some(
    (provider) => (provider.id === "vantre" && isEntitledToHosted) || isProviderReady(states, provider),
  );
