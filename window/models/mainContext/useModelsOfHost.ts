import { useEffect, useRef } from "react";
import {
  getActiveMergePreset,
  isSameValue,
  stripApiKey,
  useApiKeyValidationStatus,
  useGlobalStore,
  useProviders,
  useSelectedMergeModelPreset,
} from "../../core";

/** Tells the host which models it may use for work that it starts by itself. */
export function useModelsOfHost(): void {
  const providers = useProviders();
  const states = useApiKeyValidationStatus();
  const chosenHelper = useSelectedMergeModelPreset();
  const toldHelper = useRef<unknown>(undefined);

  useEffect(() => {
    const usable = useGlobalStore.getState().providers.filter(({ id }) => states[id]?.status === "valid");
    window.hostAPI?.onProviderLoad(usable).catch(() => {});
  }, [states]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the helper that works follows from all three
  useEffect(() => {
    const active = getActiveMergePreset();
    const helper = active && stripApiKey(active);
    if (isSameValue(helper, toldHelper.current)) return;
    toldHelper.current = helper;
    window.hostAPI?.onMergeModelUpdate(helper).catch(() => {});
  }, [providers, states, chosenHelper]);
}
