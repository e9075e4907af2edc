import type { ModelProvider } from "../../../../contract";

type Keys = Record<string, string>;

export const isBlank = (key: string | undefined | null): boolean => !key?.trim();

/** Puts each provider's key into its record; a provider that has it already stays the same object. */
export const attachApiKeys = (providers: readonly ModelProvider[], keys: Keys): ModelProvider[] =>
  providers.map((provider) => {
    const apiKey = keys[provider.id] ?? "";
    return provider.apiKey === apiKey ? provider : { ...provider, apiKey };
  });

/** The keys that the providers bring, else those that are held already; blank ones drop out. */
export function collectApiKeys(providers: readonly ModelProvider[], held: Keys): Keys {
  const keys: Keys = {};
  for (const { id, apiKey } of providers) {
    const key = isBlank(apiKey) ? held[id] : apiKey;
    if (!isBlank(key)) keys[id] = key as string;
  }
  return keys;
}
