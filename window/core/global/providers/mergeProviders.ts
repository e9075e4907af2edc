import type { ModelProvider, ProviderModel } from "../../../../contract";

/**
 * Merges a loaded or discovered list into the current one. Values that the user may have set are kept, and so
 * are providers that the new list lacks.
 */
export function mergeProviderLists(
  current: readonly ModelProvider[],
  incoming: readonly ModelProvider[],
): ModelProvider[] {
  const merged = incoming.map((provider) => {
    const known = current.find(({ id }) => id === provider.id);
    if (!known) return provider;
    const knownModels = new Map(known.models.map((model) => [model.id, model]));
    return {
      ...provider,
      name: known.name || provider.name,
      apiEndpoint: known.apiEndpoint || provider.apiEndpoint,
      models: provider.models.map((model) => mergeModel(knownModels.get(model.id), model)),
    };
  });
  return [...merged, ...current.filter(({ id }) => !incoming.some((provider) => provider.id === id))];
}

function mergeModel(known: ProviderModel | undefined, incoming: ProviderModel): ProviderModel {
  if (!known || known === incoming) return incoming;
  const capabilities = incoming.capabilities && { ...known.capabilities, ...told(incoming.capabilities) };
  return {
    ...known,
    ...told(incoming),
    ...told({
      capabilities,
      name: known.name || undefined,
      reasoning_effort: known.reasoning_effort,
      apiEndpoint: known.apiEndpoint || undefined,
    }),
  };
}

/** The fields that aren't undefined. */
const told = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>;
