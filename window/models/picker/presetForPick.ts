import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { buildPreset, carryEffort, localizeModelTier, withProviderName } from "../../catalogue";

/** Makes a preset for a picked model. It keeps the reasoning effort of the previous model if it can. */
export function presetForPick(
  provider: ModelProvider,
  model: ProviderModel,
  before: { effort?: ReasoningEffort; shownEffort: ReasoningEffort },
): ModelPreset {
  return {
    ...buildPreset(provider, model),
    displayName: withProviderName(provider.name, localizeModelTier(model.displayName || model.name)),
    apiKey: provider.apiKey,
    reasoning_effort: carryEffort(model, before.effort, before.shownEffort),
  };
}
