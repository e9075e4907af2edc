import { isChatModel } from "./chatModels";
import type { ModelProvider, ProviderModel } from "./models";

/** Parts of the names of models that are too old even for small tasks. */
const LEGACY_MODEL_NAME_PARTS = [
  "codex",
  "davinci",
  "curie",
  "babbage",
  "ada",
  "text-davinci",
  "text-curie",
  "text-babbage",
  "text-ada",
  "code-davinci",
  "code-cushman",
];

export const isLegacyModelName = (name: string): boolean =>
  LEGACY_MODEL_NAME_PARTS.some((part) => name.toLowerCase().includes(part));

/** In dollars per million tokens. This is the price of the hosted service's medium model. */
const HIGHEST_OUTPUT_PRICE = 2.4;

const ANTHROPIC_MODEL = /(^|\/)(claude[-.]|anthropic\/)/i;

/** Naming a code map takes many small requests, so only models that cost little are allowed for it. */
export function isNamingModelEligible(provider: ModelProvider, model: ProviderModel): boolean {
  const name = (model.name || model.id).toLowerCase();
  if (!isChatModel(model)) return false;
  if (provider.id === "1" || provider.name === "Anthropic") return false;
  if (ANTHROPIC_MODEL.test(model.id) || ANTHROPIC_MODEL.test(model.name)) return false;
  if (isLegacyModelName(name)) return false;
  if (provider.isVantreProvider) return name === "vantre-small" || name === "vantre-medium";
  const price = model.output_cpm ?? 0;
  return provider.isLocal === true || (price > 0 && price <= HIGHEST_OUTPUT_PRICE);
}
