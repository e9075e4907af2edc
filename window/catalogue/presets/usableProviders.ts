import type { ModelProvider } from "../../../contract";
import { countsAsGood, type KeyValidationStates } from "../keyValidation";
import { hasCustomEndpoint } from "../providers";

/** A local server with a model that can be called. */
export const isEndpointBacked = (provider: ModelProvider): boolean =>
  provider.isLocal === true &&
  provider.models.some(({ name, apiEndpoint }) => Boolean(name && (apiEndpoint || provider.apiEndpoint)));

/** Whether a model of the provider may be chosen. A key that wasn't checked counts as good. */
export function isProviderValid(states: KeyValidationStates, provider: ModelProvider): boolean {
  if (provider.isLocal) return isEndpointBacked(provider);
  if (hasCustomEndpoint(provider)) return provider.models.length > 0;
  const status = states[provider.id]?.status;
  if (status === "valid" || status === "invalid") return status === "valid";
  return Boolean(provider.apiKey?.trim());
}

/** Whether the user can work with any model at all: a key that is still being typed doesn't count. */
export const hasUsableProvider = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  isEntitledToHosted: boolean,
): boolean =>
  providers.some((provider) => {
    const isValid = countsAsGood(states[provider.id]);
    if (provider.id === "vantre") return isEntitledToHosted || isValid;
    if (provider.isLocal) return isEndpointBacked(provider);
    return hasCustomEndpoint(provider) ? provider.models.length > 0 : isValid;
  });
