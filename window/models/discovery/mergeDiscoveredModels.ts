import type { ModelProvider, ProviderModel } from "../../../contract";
import { PREDEFINED_PROVIDERS } from "../../catalogue";

/** The user's own models, which no refresh takes away. A discovered one without a name is being filled in. */
export const isManualModel = ({ isManual, name }: ProviderModel): boolean =>
  isManual !== false || !name?.trim();

/** What the user can set on a discovered model. */
const USER_FIELDS = [
  "max_tokens",
  "max_completion_tokens",
  "temperature",
  "reasoning_effort",
  "apiCompatibility",
  "apiCompatibilitySource",
] as const satisfies (keyof ProviderModel)[];

/**
 * The models that a provider lists now, with the user's own after them. One that was known keeps its id, which
 * chats refer to, and what the user may have set; a field that was emptied takes the provider's word again.
 */
export function mergeDiscoveredModels(
  existing: readonly ProviderModel[],
  discovered: readonly ProviderModel[],
): ProviderModel[] {
  const listed = new Set(discovered.map(({ name }) => name));
  const knownByName = new Map(existing.map((model) => [model.name, model]));
  return [
    ...discovered.map((model) => {
      const known = knownByName.get(model.name);
      return known ? { ...model, ...userFields(known), id: known.id } : model;
    }),
    ...existing.filter((model) => !listed.has(model.name) && isManualModel(model)),
  ];
}

const userFields = (model: ProviderModel): Partial<ProviderModel> =>
  Object.fromEntries(USER_FIELDS.flatMap((name) => (model[name] === undefined ? [] : [[name, model[name]]])));

/** By name, "model-2" before "model-10". */
export const sortModelsByName = (models: readonly ProviderModel[]): ProviderModel[] =>
  [...models].sort((a, b) => byName.compare(a.name ?? "", b.name ?? ""));

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

/** The hosted service's models as the catalogue describes them, whatever its own list tells. */
export function hostedCatalogueModels(provider: ModelProvider): ProviderModel[] {
  const models = PREDEFINED_PROVIDERS.find(({ id }) => id === provider.id)?.models ?? [];
  return (models.length > 0 ? models : provider.models).map((model) => ({ ...model }));
}
