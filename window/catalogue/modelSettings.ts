import type { ModelProvider, ProviderModel } from "../../contract";

/** The fields that the user can change on a model that its provider lists. */
const SETTINGS = [
  "max_tokens",
  "max_completion_tokens",
  "temperature",
  "reasoning_effort",
  "apiCompatibility",
  "apiCompatibilitySource",
] as const satisfies (keyof ProviderModel)[];

type Setting = (typeof SETTINGS)[number];
type Settings = Partial<ProviderModel>;

const settingsIn = (fields: Settings): Settings =>
  Object.fromEntries(SETTINGS.flatMap((name) => (fields[name] === undefined ? [] : [[name, fields[name]]])));

/**
 * Whether the user added the model, so that reloading the list doesn't remove it. A model without a name is still being
 * added.
 */
export const isManualModel = ({ isManual, name }: ProviderModel): boolean =>
  isManual !== false || !name?.trim();

/** Stores the user's settings for a listed model separately from the provider's data. */
export function withModelSettings(
  provider: ModelProvider,
  model: ProviderModel,
  patch: Settings,
): ModelProvider {
  const isSetting = SETTINGS.some((name) => Object.hasOwn(patch, name));
  const isListed = (!provider.isPredefined || provider.isLocal) && !isManualModel(model);
  if (!isSetting || !isListed) return provider;
  const modelSettings = { ...(provider.modelSettings ?? settingsOfAll(provider)) };
  const set = Object.hasOwn(modelSettings, model.name) ? modelSettings[model.name] : undefined;
  return {
    ...provider,
    modelSettings: { ...modelSettings, [model.name]: settingsIn({ ...set, ...patch }) },
  };
}

/** Removes a model. The provider may go on listing it, so the settings note that the user doesn't want it. */
export function withoutModel(provider: ModelProvider, modelId: string): ModelProvider {
  const models = provider.models.filter(({ id }) => id !== modelId);
  const listed = provider.models.find((model) => model.id === modelId && !isManualModel(model));
  if (!listed) return { ...provider, models };
  const modelSettings = provider.modelSettings ?? settingsOfAll(provider);
  return { ...provider, models, modelSettings: { ...modelSettings, [listed.name]: { isRemoved: true } } };
}

/** Reads settings of an earlier version, which stored them among the provider's data of each model. */
const settingsOfAll = ({ models }: ModelProvider): ModelProvider["modelSettings"] =>
  Object.fromEntries(
    models.filter((model) => !isManualModel(model)).map((model) => [model.name, settingsIn(model)]),
  );

/**
 * Returns one model for each name: the listed one, else the first. Names can repeat while the user is still typing one.
 */
export const modelsByName = (models: readonly ProviderModel[]): Map<string, ProviderModel> =>
  new Map(
    models
      .toReversed()
      .toSorted((a, b) => Number(isManualModel(b)) - Number(isManualModel(a)))
      .map((model) => [model.name, model]),
  );

/** The models added by the user that aren't in the new list. */
export function ownModelsBeside(
  listed: readonly ProviderModel[],
  models: readonly ProviderModel[],
): ProviderModel[] {
  const names = new Set(listed.map(({ name }) => name));
  const byName = modelsByName(models);
  return models.filter(
    (model) => isManualModel(model) && !(names.has(model.name) && byName.get(model.name) === model),
  );
}

/**
 * Combines a provider's listed models, with the user's settings, and the models added by the user. A setting that the
 * user has cleared returns to the provider's value.
 */
export function withListedModels(
  provider: ModelProvider,
  listed: readonly ProviderModel[],
): Pick<ModelProvider, "models" | "modelSettings"> {
  const byName = modelsByName(provider.models);
  const settings = new Map(Object.entries(provider.modelSettings ?? {}));
  for (const told of listed) {
    const known = byName.get(told.name);
    if (!known || (provider.modelSettings && !isManualModel(known))) continue;
    const own = Object.entries(settingsIn(known)).filter(([name, value]) => value !== told[name as Setting]);
    if (own.length > 0) settings.set(told.name, Object.fromEntries(own));
  }
  const wanted = listed.filter(({ name }) => !settings.get(name)?.isRemoved);
  return {
    models: [
      ...wanted.map((told) => ({ ...told, ...settings.get(told.name) })),
      ...ownModelsBeside(wanted, provider.models),
    ],
    modelSettings: Object.fromEntries(settings),
  };
}
