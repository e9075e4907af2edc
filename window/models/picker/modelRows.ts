/*
 * Turns providers, recent models and stopped local models into the rows that the picker shows.
 * OfferedModels first narrows the providers with findUsableProviders, then passes the result to
 * the other functions, which don't check keys themselves. Each function returns plain row objects
 * and leaves its input unchanged; the titles are added by the caller.
 */
import type { ModelPreset, ModelProvider, ProviderModel } from "../../../contract";
import {
  isProviderValid,
  type KeyValidationStates,
  localizeModelTier,
  localizeProviderName,
} from "../../catalogue";
import type { RecentModelEntry } from "./recentModels";
import type { StoppedLocalModelEntry } from "./stoppedLocalModels";

/**
 * The height of the list and the offset of each row are both reckoned from this number.
 */
export const ROW_HEIGHT = 30;

/** One row of the picker's list. All rows have the same height. */
export type ModelRow =
  | { kind: "title"; key: string; text: string }
  | {
      kind: "model";
      /**
       * Has to be unique within the list. A recent model can also stand under its provider, so its
       * recent row gets a key with a prefix.
       */
      key: string;
      text: string;
      detail?: string;
      provider: ModelProvider;
      model: ProviderModel;
    }
  | { kind: "stopped"; key: string; entry: StoppedLocalModelEntry };

/** Providers whose models can be chosen now, including those whose key is being checked. */
export const findUsableProviders = (
  providers: readonly ModelProvider[],
  states: KeyValidationStates,
  isSignInSkipped: boolean,
): ModelProvider[] =>
  providers.filter((provider) => {
    // This comes before the key check, so a valid key doesn't bring the provider back.
    if (isSignInSkipped && (provider.isVantreProvider || provider.id === "vantre")) return false;
    return isProviderValid(states, provider) || states[provider.id]?.status === "loading";
  });

const shownName = ({ displayName, name }: ProviderModel): string => displayName || name;

/** Leaves out retired models, models without a name, and repeated names. */
function listedModels({ models }: ModelProvider): ProviderModel[] {
  const names = new Set([""]);
  return models.filter(({ name, isRetired }) => {
    // Retired models leave before their name is noted, so they don't hide a current model of the
    // same name. Names are compared without outer spaces, and the first one wins.
    if (isRetired) return false;
    const isNew = !names.has(name?.trim() ?? "");
    names.add(name?.trim() ?? "");
    return isNew;
  });
}

const toRow = (provider: ModelProvider, model: ProviderModel) => ({
  kind: "model" as const,
  key: `${provider.id} ${model.id}`,
  text: localizeModelTier(shownName(model)),
  provider,
  model,
});

export const providerRows = (provider: ModelProvider): ModelRow[] =>
  listedModels(provider).map((model) => toRow(provider, model));

/** Finds models by their own name and their provider's. */
export function searchRows(providers: readonly ModelProvider[], query: string): ModelRow[] {
  // The text searched joins both names, so a query can span them: "alpha be" finds the model Beta
  // of the provider Alpha. A query of spaces only matches everything.
  const wanted = query.trim().toLowerCase();
  return providers.flatMap((provider) =>
    listedModels(provider)
      .filter((model) =>
        `${localizeProviderName(provider)} ${shownName(model)}`.toLowerCase().includes(wanted),
      )
      .map((model) => ({ ...toRow(provider, model), detail: localizeProviderName(provider) })),
  );
}

export const stoppedRows = (entries: readonly StoppedLocalModelEntry[], query = ""): ModelRow[] =>
  entries
    .filter(({ displayName }) => displayName.toLowerCase().includes(query.trim().toLowerCase()))
    .map((entry) => ({ kind: "stopped", key: entry.modelId, entry }));

/**
 * Seven days, or 604,800,000 milliseconds; an entry of exactly that age is still shown.
 */
const RECENT_MODELS_MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;

export const recentRows = (
  recent: readonly RecentModelEntry[],
  providers: readonly ModelProvider[],
  now = Date.now(),
): ModelRow[] =>
  recent
    .filter(({ timestamp }) => now - timestamp <= RECENT_MODELS_MAX_AGE_MS)
    .toSorted((a, b) => b.timestamp - a.timestamp)
    .flatMap(({ providerId, modelId }) => {
      const provider = providers.find(({ id }) => id === providerId);
      const model = provider?.models.find(({ id }) => id === modelId);
      // A recent entry stores only ids. It is dropped if its provider isn't among those passed in,
      // or if the model is gone or retired.
      if (!provider || !model || model.isRetired) return [];
      return [
        {
          ...toRow(provider, model),
          key: `recent ${provider.id} ${model.id}`,
          detail: localizeProviderName(provider),
        },
      ];
    });

/**
 * Compares both ids, as two providers can offer a model with the same id. The effort doesn't
 * matter, and a model listed twice is marked in both places.
 */
export const isSelected = (row: ModelRow, preset: ModelPreset | null | undefined): boolean =>
  row.kind === "model" && row.model.id === preset?.model_id && row.provider.id === preset.provider_id;
