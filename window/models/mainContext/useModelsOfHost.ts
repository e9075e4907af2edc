import { useEffect, useMemo, useRef } from "react";
import type { ModelPreset, ModelProvider } from "../../../contract";
import { countsAsGood } from "../../catalogue";
import {
  debounceLatest,
  getActiveMergePreset,
  isSameValue,
  stripApiKey,
  useApiKeyValidationStatus,
  useCurrentProjectPath,
  useProviders,
  useSelectedMergeModelPreset,
} from "../../core";

/** Reports to the host which models it may use for its own background work. */
export function useModelsOfHost(isHelperRead: boolean): void {
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const chosenHelper = useSelectedMergeModelPreset();
  const projectPath = useCurrentProjectPath();
  const told = useRef<{ helper: ModelPreset | null; projectPath: string | null }>(undefined);

  // Waits until the user stops typing in the settings, because the lists can be long.
  const tellUsable = useMemo(
    () =>
      debounceLatest((usable: ModelProvider[]) => {
        window.hostAPI?.onProviderLoad(usable).catch(() => {});
      }, 300),
    [],
  );
  useEffect(() => tellUsable.cancel, [tellUsable]);
  useEffect(() => {
    // Only the predefined providers: the host already knows those that the user has added.
    tellUsable(providers.filter(({ id, isPredefined }) => isPredefined && countsAsGood(states[id])));
  }, [tellUsable, providers, states]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `getActiveMergePreset` reads the first three
  useEffect(() => {
    // Until the project's own choice has been read, the current helper model is an automatic one or the last
    // project's.
    if (!isHelperRead) return;
    const active = getActiveMergePreset();
    const helper = active && stripApiKey(active);
    if (isSameValue({ helper, projectPath }, told.current)) return;
    told.current = { helper, projectPath };
    window.hostAPI?.onMergeModelUpdate(helper, projectPath).catch(() => {});
  }, [providers, states, chosenHelper, isHelperRead, projectPath]);
}
