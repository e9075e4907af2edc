import type { ModelPreset, ModelProvider, ModelSelection } from "../../../../contract";
import {
  applyReasoningEffort,
  isLocalProvider,
  parseReasoningEffortOverride,
  shortVantreName,
  toModelRef,
  toPreset,
} from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { stripApiKey } from "../../media/mediaCapabilities";
import { getStoreApi } from "../../settings/host";
import { isSameValue } from "../isSameValue";
import { useGlobalStore } from "../store";

type Providers = readonly ModelProvider[];

/** Stands for a chosen model until its provider lists it. */
function standIn(ref: ModelSelection, provider: ModelProvider | undefined): ModelPreset {
  const name = shortVantreName(ref.model_id);
  return {
    ...ref,
    provider: provider?.name ?? ref.provider_id,
    model: name,
    name,
    displayName: name,
    apiEndpoint: provider?.apiEndpoint ?? "",
    ...(provider?.isVantreProvider === undefined ? {} : { isVantreProvider: provider.isVantreProvider }),
  };
}

/**
 * Turns a stored choice into a preset, or returns null if its model doesn't exist. A local model gets a
 * stand-in, since it's only listed while its server is running.
 */
export function resolveStoredPreset(stored: unknown, providers: Providers): ModelPreset | null {
  const ref = toModelRef(stored);
  if (!ref) return null;
  const provider = providers.find(({ id }) => id === ref.provider_id);
  const preset =
    toPreset(ref, providers) ?? (provider && isLocalProvider(provider) ? standIn(ref, provider) : null);
  return preset && stripApiKey(applyReasoningEffort(preset, parseReasoningEffortOverride(stored)));
}

/** Turns a stored choice into a preset too. If its model doesn't exist any more, a stand-in keeps the user's choice. */
export function keepStoredChoice(
  ref: Partial<ModelSelection> | null,
  providers: Providers,
): ModelPreset | null {
  const selection = toModelRef(ref);
  if (!selection) return null;
  const preset = toPreset(selection, providers);
  if (!preset)
    return standIn(
      selection,
      providers.find(({ id }) => id === selection.provider_id),
    );
  const { reasoning_effort: _, ...withoutEffort } = preset;
  return stripApiKey(withoutEffort);
}

/** Changes the helper model in this window only. */
export function adoptMergePreset(selectedMergeModelPreset: ModelPreset | null): void {
  if (!isSameValue(selectedMergeModelPreset, useGlobalStore.getState().selectedMergeModelPreset))
    useGlobalStore.setState({ selectedMergeModelPreset });
}

/**
 * Uses the project's own helper model in this window, or the default one if the project has none that can be used. Does
 * nothing if `isCurrent` returns false once the project's choice has been read.
 */
export async function adoptHelperModelOf(
  projectPath: string | null,
  isCurrent: () => boolean,
): Promise<void> {
  const stored = projectPath && (await window.hostAPI.projectGetMergeModel(projectPath).catch(() => null));
  if (!isCurrent()) return;
  const { providers } = useGlobalStore.getState();
  if (resolveStoredPreset(stored, providers))
    adoptMergePreset(keepStoredChoice(toModelRef(stored), providers));
  else await revertMergePresetToGlobal();
}

/** Uses the default helper model, for a project without a usable one of its own. */
async function revertMergePresetToGlobal(): Promise<void> {
  const store = getStoreApi();
  if (!store) return;
  try {
    const stored = toModelRef(await store.get("selectedMergeModelPreset"));
    adoptMergePreset(keepStoredChoice(stored, useGlobalStore.getState().providers));
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to revert merge model preset to global: {}", String(error));
  }
}
