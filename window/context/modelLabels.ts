/*
 * Builds the display label of a model and finds the model again from such a label. The lookup
 * doesn't parse the label: it builds the label of each candidate model anew and compares the two,
 * so both directions depend on the same formatter.
 */
import type { ModelPreset, ModelProvider, ProviderModel } from "../../contract";
import { buildPreset, getCondensedDisplayName } from "../catalogue";
import { useChatStore } from "../chat";
import { useGlobalStore } from "../core";

/** The label by which messages name their model: "Provider · Model". */
function modelLabelForPreset(
  preset: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
): string | undefined {
  if (!preset) return undefined;
  const parts = [preset.provider?.trim(), getCondensedDisplayName(preset, providers)];
  // Without a provider name, the model's name stands alone, with no separator.
  return parts.filter(Boolean).join(" · ") || undefined;
}

/** Finds a label's provider and model, if they are still listed. */
export function findLabelledModel(
  label: string,
  providers: readonly ModelProvider[],
): { provider?: ModelProvider; model?: ProviderModel } {
  const named = providers.filter(({ name }) => label.startsWith(`${name.trim()} · `));
  // Several providers can fit the prefix, so the search goes on until a model's whole label
  // matches.
  for (const provider of named) {
    const model = provider.models.find(
      (model) => modelLabelForPreset(buildPreset(provider, model), providers) === label,
    );
    if (model) return { provider, model };
  }
  // The model is no longer listed, but its provider may be.
  return { provider: named[0] };
}

export const modelLabelForSession = (chatId: string): string | undefined =>
  modelLabelForPreset(
    useChatStore.getState().getChatStateBySession(chatId)?.mainModelPreset,
    useGlobalStore.getState().providers,
  );
