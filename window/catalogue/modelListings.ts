import {
  isChatModel,
  isRecord,
  type ModelPreset,
  type ModelProvider,
  type ProviderModel,
} from "../../contract";
import { PREDEFINED_PROVIDERS } from "./predefined";

/** What a vendor's own list told of the catalogue, which ages while vendors retire models. */
export interface ModelListing {
  /** epoch milliseconds */
  listedAt: number;
  /** by name */
  retired: string[];
  /** the vendor's own, from the time when none of the catalogue's was left */
  added: ProviderModel[];
}

/** By provider id. */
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

/** Holds the catalogue against a vendor's complete list. */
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
  // Models that were offered before stay, since chats may have chosen them.
  const earlier = (before?.added ?? []).filter(({ id }) => !offered.some((model) => model.id === id));
  return {
    listedAt: Date.now(),
    retired: [...known, ...earlier].filter((model) => !isListed(model)).map(({ name }) => name),
    added: [...offered, ...earlier],
  };
}

/** Many lists tell only names. What the model can do may stand in the catalogue under another provider. */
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

/** A chat keeps its retired model, but doesn't hand it on to a new chat. */
export const unlessRetired = (
  preset: ModelPreset | null,
  providers: readonly ModelProvider[],
): ModelPreset | null =>
  providers.find(({ id }) => id === preset?.provider_id)?.models.find(({ id }) => id === preset?.model_id)
    ?.isRetired
    ? null
    : preset;

/** Retired models stay, marked: a chat that has chosen one keeps it. */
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
