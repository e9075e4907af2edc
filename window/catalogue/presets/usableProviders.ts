import type { ModelProvider } from "../../../contract";
import { countsAsGood, type KeyValidationStates } from "../keyValidation";
import { hasCustomEndpoint } from "../providers";

/** A local server with a model that can be called. */
export const isEndpointBacked = (provider: ModelProvider): boolean =>
  provider.isLocal === true &&
  provider.models.some(({ name, apiEndpoint }) => Boolean(name && (apiEndpoint || provider.apiEndpoint)));

/** Whether a server of the user's own has a model to call; undefined for providers whose key decides. */
function isServerUsable(provider: ModelProvider): boolean | undefined {
  if (provider.isLocal) return isEndpointBacked(provider);
  return hasCustomEndpoint(provider) ? provider.models.length > 0 : undefined;
}

/** Whether a model of the provider may be chosen. A key that wasn't checked counts as good. */
export function isProviderValid(states: KeyValidationStates, provider: ModelProvider): boolean {
  const status = states[provider.id]?.status;
  const isKeyGood = status === "valid" || (status !== "invalid" && Boolean(provider.apiKey?.trim()));
  return isServerUsable(provider) ?? isKeyGood;
}

/** Whether work may begin with the provider at once: a key that is still being typed doesn't count. */
export const isProviderReady = (states: KeyValidationStates, provider: ModelProvider): boolean =>
  isServerUsable(provider) ?? countsAsGood(states[provider.id]);

/** Whether the user can work with any model at all. */
export const hasUsableProvider = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  isEntitledToHosted: boolean,
): boolean =>
  providers.some(
    (provider) => (provider.id === "vantre" && isEntitledToHosted) || isProviderReady(states, provider),
  );
