/*
 * Works out the names shown for a model, with its provider or without. Both functions first look
 * the preset up by its ids, so names in the catalogue win over those saved in the preset. If that
 * fails, they go through the preset's own fields and end at "Unknown".
 */
import type { ModelPreset, ModelProvider } from "../../../contract";
import { isInstalledLocalModel, isLocalModelId, localModelLabel } from "../localModels";

type Named = Partial<ModelPreset> | null | undefined;

function listed(preset: Partial<ModelPreset>, providers: readonly ModelProvider[]) {
  const provider = providers.find(({ id }) => id === preset.provider_id);
  return { provider, model: provider?.models.find(({ id }) => id === preset.model_id) };
}

/** Joins both names, as in "Anthropic Opus 4.6", unless the model's name already starts with the provider's. */
export const withProviderName = (provider: string, model: string): string =>
  model.toLowerCase().startsWith(`${provider.toLowerCase()} `) ? model : `${provider} ${model}`.trim();

/** The model's name with its provider, such as "Anthropic Opus 4.6". */
export function getDisplayName(preset: Named, providers: readonly ModelProvider[]): string {
  if (!preset) return "None";
  const { provider, model } = listed(preset, providers);
  if (provider && model) return withProviderName(provider.name ?? "", model.displayName || model.name);
  if (isLocalModelId(preset.model)) return preset.provider || "Unknown";
  const { displayName, name } = preset;
  const providerName = preset.provider ?? "";
  // "Local Qwen3 8B" from "Local" already names its provider and is returned as it is. "Small"
  // from "Mine" has no space, so the next line makes it "Mine Small".
  if (displayName?.includes(" ") && displayName.startsWith(providerName)) return displayName;
  if (displayName && providerName) return `${providerName} ${displayName}`;
  if (providerName && preset.model) return `${providerName} ${preset.model}`;
  if (name?.includes(" ")) return name;
  if (provider?.name && preset.model) return `${provider.name} ${preset.model}`;
  return name || "Unknown";
}

/** The model's name without its provider, such as "Opus 4.6", for narrow places. */
export function getCondensedDisplayName(preset: Named, providers: readonly ModelProvider[]): string {
  if (!preset) return "None";
  const { model } = listed(preset, providers);
  if (model?.displayName) return model.displayName;
  if (isInstalledLocalModel(preset)) return localModelLabel(preset);
  if (preset.model) return preset.model;
  // Removes only the first occurrence of the provider's name. If nothing remains, the saved name
  // is tried next.
  const withoutProvider = preset.displayName?.replace(preset.provider ?? "", () => "").trim();
  if (withoutProvider) return withoutProvider;
  const { name } = preset;
  // Cuts at the first space: "Anthropic Sonnet 4.6" becomes "Sonnet 4.6". A name without a space
  // stays whole.
  return (name?.includes(" ") ? name.slice(name.indexOf(" ") + 1) : name) || "Unknown";
}
