import type { ModelProvider, ProviderModel } from "./models";
import { isRecord } from "./records";
import { changeBetween } from "./valueChange";

/**
 * The user's providers as the host stores them. A window sends only its changes, by provider, model and field, so that
 * windows don't undo each other's changes.
 */

type Fields = Record<string, unknown>;

/** Changes by provider id. A record changes only the fields that it names, and null removes a field or an entry. */
export type ProviderChanges = Record<string, Fields | null>;

/** Reads the providers from the settings. Missing texts become empty, and entries without an id are left out. */
export const readProviders = (stored: unknown): ModelProvider[] =>
  unique(Array.isArray(stored) ? stored : []).map((provider) => ({
    ...(provider as unknown as ModelProvider),
    apiKey: "",
    name: text(provider.name),
    apiEndpoint: text(provider.apiEndpoint),
    models: unique(Array.isArray(provider.models) ? provider.models : []).map(readModel),
    ...(isRecord(provider.modelSettings) ? {} : { modelSettings: undefined }),
  }));

const text = (value: unknown): string => (typeof value === "string" ? value : "");

function readModel(stored: Fields): ProviderModel {
  const model = { ...stored, name: text(stored.name) } as ProviderModel;
  // Older versions gave these limits to models that were added by name. They leave no room for a question.
  const isUnset = model.isManual && model.max_tokens === 8192 && model.max_completion_tokens === 8192;
  return isUnset ? { ...model, max_tokens: undefined, max_completion_tokens: undefined } : model;
}

function unique(entries: unknown[]): Fields[] {
  const known = new Set<unknown>();
  return entries.filter((entry): entry is Fields => {
    if (!isRecord(entry) || typeof entry.id !== "string" || known.has(entry.id)) return false;
    known.add(entry.id);
    return true;
  });
}

/** Returns undefined if both lists are equal. */
export function changesBetween(
  before: readonly ModelProvider[],
  after: readonly ModelProvider[],
): ProviderChanges | undefined {
  const changes = difference(byId(before, withKeyedModels), byId(after, withKeyedModels));
  return changes as ProviderChanges | undefined;
}

/** Applies the changes. A change of something that was removed meanwhile does nothing. */
export function withChanges(providers: readonly ModelProvider[], changes: ProviderChanges): ModelProvider[] {
  const changed = apply(byId(providers, withKeyedModels), changes) as Record<string, KeyedProvider>;
  return Object.values(changed)
    .filter(({ id }) => id)
    .map((provider) =>
      withListedModels(
        provider,
        providers.find(({ id }) => id === provider.id),
      ),
    );
}

type KeyedProvider = Omit<ModelProvider, "models" | "apiKey"> & {
  models?: Record<string, ProviderModel>;
  /** the models' ids */
  order?: string[];
};

function withKeyedModels({ models, apiKey: _, ...provider }: ModelProvider): KeyedProvider {
  return { ...provider, models: byId(models, (model) => model), order: models.map(({ id }) => id) };
}

function withListedModels(
  { order = [], models = {}, ...provider }: KeyedProvider,
  before?: ModelProvider,
): ModelProvider {
  const places = new Map(order.map((id, place) => [id, place]));
  const all = Object.values(models).filter(({ id }) => id);
  // Windows that query a server at the same time give its new models different ids. The ids that were stored first are
  // kept.
  const stored = new Map(
    before?.models
      .filter(({ id, isManual }) => isManual === false && Object.hasOwn(models, id))
      .toReversed()
      .map(({ id, name }) => [name, id]),
  );
  const isStored = new Set(stored.values());
  const kept = all.filter(({ id, name, isManual }) => {
    const first = stored.get(name);
    if (!first || isManual !== false || isStored.has(id)) return true;
    places.set(first, places.get(first) ?? places.get(id) ?? order.length);
    return false;
  });
  const placeOf = ({ id }: ProviderModel) => places.get(id) ?? order.length;
  return { ...provider, apiKey: "", models: kept.sort((a, b) => placeOf(a) - placeOf(b)) };
}

const byId = <Entry extends { id: string }, Kept>(
  entries: readonly Entry[],
  keep: (entry: Entry) => Kept,
): Record<string, Kept> => Object.fromEntries(entries.map((entry) => [entry.id, keep(entry)]));

function difference(before: unknown, after: unknown): unknown {
  if (Object.is(before, after)) return undefined;
  if (!isRecord(before) || !isRecord(after)) return changeBetween(before, after) && after;
  const changed = namesIn(after).flatMap((name) => {
    const change = difference(Object.hasOwn(before, name) ? before[name] : undefined, after[name]);
    return change === undefined ? [] : [[name, change]];
  });
  const gone = namesIn(before).filter((name) => !Object.hasOwn(after, name) || after[name] === undefined);
  if (changed.length + gone.length === 0) return undefined;
  return Object.fromEntries([...changed, ...gone.map((name) => [name, null])]);
}

const namesIn = (fields: Fields) => Object.keys(fields).filter((name) => fields[name] !== undefined);

function apply(value: unknown, change: unknown): unknown {
  if (!isRecord(change)) return change;
  const fields = new Map(Object.entries(isRecord(value) ? value : {}));
  for (const [name, inner] of Object.entries(change))
    if (inner === null) fields.delete(name);
    else fields.set(name, apply(fields.get(name), inner));
  return Object.fromEntries(fields);
}
