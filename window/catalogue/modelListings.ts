import {
  isChatModel,
  isRecord,
  type ModelPreset,
  type ModelProvider,
  type ProviderModel,
} from "../../contract";
import { PREDEFINED_PROVIDERS } from "./predefined";

/** How a vendor's current list of models differs from the catalogue, which can be out of date. */
export interface ModelListing {
  /** epoch milliseconds */
  listedAt: number;
  /** names of known models that the vendor no longer lists */
  retired: string[];
  /** models from the vendor's list, added when none of the catalogue's models was left */
  added: ProviderModel[];
}

/** The listings, by provider id. */
export type ModelListings = Record<string, ModelListing | undefined>;

export function readModelListings(stored: unknown): ModelListings {
  const entries = Object.entries(isRecord(stored) ? stored : {});
  return Object.fromEntries(
    entries.flatMap(([id, one]) => {
      if (!isRecord(one) || !Array.isArray(one.retired) || !Array.isArray(one.added)) return [];
      const added = one.added.filter((model) => isRecord(model) && isText(model.id) && isText(model.name));
      return [[id, { ...one, retired: one.retired.filter(isText), added }]];
    }),
  ) as ModelListings;
}

const isText = (value: unknown): value is string => typeof value === "string";

const catalogueOf = (providerId: string): ProviderModel[] =>
  PREDEFINED_PROVIDERS.find(({ id }) => id === providerId)?.models ?? [];

const undated = (name: string): string => name.replace(/-(\d{8}|\d{4}-\d\d-\d\d|\d{3}|latest)$/, "");

/** Compares a vendor's complete list with the catalogue. */
export function compareWithCatalogue(
  providerId: string,
  listed: ProviderModel[],
  before?: ModelListing,
): ModelListing {
  const names = new Set(listed.map(({ name }) => name));
  const aliases = new Set(listed.map(({ name }) => undated(name)));
  const isListed = ({ name }: ProviderModel) =>
    names.has(name) || aliases.has(name) || names.has(undated(name));
  const known = catalogueOf(providerId);
  const offered = known.some(isListed)
    ? []
    : listed.filter(isChatModel).map((model) => adopt(providerId, model));
  // Models that were offered before are kept, because chats may use them.
  const earlier = (before?.added ?? []).filter(({ id }) => !offered.some((model) => model.id === id));
  return {
    listedAt: Date.now(),
    retired: [...known, ...earlier].filter((model) => !isListed(model)).map(({ name }) => name),
    added: [...offered, ...earlier],
  };
}

/** Completes a model of which the vendor lists only the name, if the catalogue describes it under another provider. */
function adopt(providerId: string, model: ProviderModel): ProviderModel {
  const twin = PREDEFINED_PROVIDERS.flatMap(({ models }) => models).find(
    ({ name }) => name.split("/").at(-1) === model.name,
  );
  return {
    ...model,
    id: `${providerId}:${model.name}`,
    max_tokens: model.max_tokens ?? twin?.max_tokens,
    visionEnabled: model.visionEnabled ?? twin?.visionEnabled,
  };
}

/** Returns null for a retired model. An existing chat keeps it, but a new chat shouldn't start with it. */
export const unlessRetired = (
  preset: ModelPreset | null,
  providers: readonly ModelProvider[],
): ModelPreset | null =>
  providers.find(({ id }) => id === preset?.provider_id)?.models.find(({ id }) => id === preset?.model_id)
    ?.isRetired
    ? null
    : preset;

/** Marks retired models instead of removing them, because chats may use them. */
export const withModelListings = (
  providers: readonly ModelProvider[],
  listings: ModelListings,
): ModelProvider[] =>
  providers.map((provider) => {
    const listing = listings[provider.id];
    if (!listing || !provider.isPredefined) return provider;
    const added = listing.added.filter(({ id }) => !provider.models.some((model) => model.id === id));
    const models = [...provider.models, ...added].map((model) => {
      const isRetired = listing.retired.includes(model.name);
      return isRetired === Boolean(model.isRetired) ? model : { ...model, isRetired };
    });
    return { ...provider, models };
  });
