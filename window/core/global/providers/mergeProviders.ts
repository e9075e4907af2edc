import type { ModelProvider, ProviderModel } from "../../../../contract";

/**
 * Takes in a list that was loaded or discovered. What the user may have set by hand stays; a provider that
 * the list lacks stays too.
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

/** The fields that have a value. */
const told = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>;
