import type { ModelProvider, ProviderModel } from "../../contract";

/** What the user can set on a model that its provider lists. */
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

/** Whether the user entered the model, so that no refresh takes it away. One without a name is still being entered. */
export const isManualModel = ({ isManual, name }: ProviderModel): boolean =>
  isManual !== false || !name?.trim();

/** Notes what the user sets on a listed model apart from what its provider tells of it. */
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

/** Reads the settings as an earlier version kept them: among the fields that the provider had told of each model. */
const settingsOfAll = ({ models }: ModelProvider): ModelProvider["modelSettings"] =>
  Object.fromEntries(
    models.filter((model) => !isManualModel(model)).map((model) => [model.name, settingsIn(model)]),
  );

/**
 * One model for each name: the listed one, else the first. Others with that name are shown as repeated, since the user
 * may still be typing another.
 */
export const modelsByName = (models: readonly ProviderModel[]): Map<string, ProviderModel> =>
  new Map(
    models
      .toReversed()
      .toSorted((a, b) => Number(isManualModel(b)) - Number(isManualModel(a)))
      .map((model) => [model.name, model]),
  );

/** The user's models that stay beside those which are listed now. */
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
 * The models that a provider lists now, with the user's settings, then the user's own. A field that was emptied
 * takes the provider's word again.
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
  return {
    models: [
      ...listed.map((told) => ({ ...told, ...settings.get(told.name) })),
      ...ownModelsBeside(listed, provider.models),
    ],
    modelSettings: Object.fromEntries(settings),
  };
}
