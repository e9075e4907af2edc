import type { ModelProvider, ProviderModel } from "../../../contract";
import { modelsByName, PREDEFINED_PROVIDERS } from "../../catalogue";

/** Known models keep their ids, because chats refer to them. */
export function withKnownIds(
  known: readonly ProviderModel[],
  listed: readonly ProviderModel[],
): ProviderModel[] {
  const ids = new Map([...modelsByName(known)].map(([name, { id }]) => [name, id]));
  return listed.map((model) => {
    const id = ids.get(model.name) ?? model.id;
    ids.delete(model.name);
    return { ...model, id };
  });
}

/** Sorts by name, with "model-2" before "model-10". */
export const sortModelsByName = (models: readonly ProviderModel[]): ProviderModel[] =>
  [...models].sort((a, b) => byName.compare(a.name ?? "", b.name ?? ""));

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

/** The hosted service's models as the catalogue describes them. The service's own list isn't used. */
export function hostedCatalogueModels(provider: ModelProvider): ProviderModel[] {
  const models = PREDEFINED_PROVIDERS.find(({ id }) => id === provider.id)?.models ?? [];
  return (models.length > 0 ? models : provider.models).map((model) => ({ ...model }));
}
