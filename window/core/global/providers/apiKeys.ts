import type { ModelProvider } from "../../../../contract";

type Keys = Record<string, string>;

export const isBlank = (key: string | undefined | null): boolean => !key?.trim();

/** Adds each provider's key to its record. Unchanged providers stay the same objects. */
export const attachApiKeys = (providers: readonly ModelProvider[], keys: Keys): ModelProvider[] =>
  providers.map((provider) => {
    const apiKey = keys[provider.id] ?? "";
    return provider.apiKey === apiKey ? provider : { ...provider, apiKey };
  });

/** The keys in the providers' records, or else the known ones. Blank keys are left out. */
export function collectApiKeys(providers: readonly ModelProvider[], held: Keys): Keys {
  const keys: Keys = {};
  for (const { id, apiKey } of providers) {
    const key = isBlank(apiKey) ? held[id] : apiKey;
    if (!isBlank(key)) keys[id] = key as string;
  }
  return keys;
}
