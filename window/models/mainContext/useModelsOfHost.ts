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

/** Tells the host which models it may use for work that it starts by itself. */
export function useModelsOfHost(isHelperRead: boolean): void {
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const chosenHelper = useSelectedMergeModelPreset();
  const projectPath = useCurrentProjectPath();
  const told = useRef<{ helper: ModelPreset | null; projectPath: string | null }>(undefined);

  // Not with each letter that the user types into the settings: the lists can be long.
  const tellUsable = useMemo(
    () =>
      debounceLatest((usable: ModelProvider[]) => {
        window.hostAPI?.onProviderLoad(usable).catch(() => {});
      }, 300),
    [],
  );
  useEffect(() => tellUsable.cancel, [tellUsable]);
  useEffect(() => {
    // Only the predefined ones: the host knows the providers that the user has added.
    tellUsable(providers.filter(({ id, isPredefined }) => isPredefined && countsAsGood(states[id])));
  }, [tellUsable, providers, states]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the helper in force follows from all three
  useEffect(() => {
    // Before that, the helper in force is an automatic one or the last project's, and not the user's choice here.
    if (!isHelperRead) return;
    const active = getActiveMergePreset();
    const helper = active && stripApiKey(active);
    if (isSameValue({ helper, projectPath }, told.current)) return;
    told.current = { helper, projectPath };
    window.hostAPI?.onMergeModelUpdate(helper, projectPath).catch(() => {});
  }, [providers, states, chosenHelper, isHelperRead, projectPath]);
}
