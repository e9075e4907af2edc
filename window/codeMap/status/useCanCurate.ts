import { useEffect, useState } from "react";
import type { CodeMapStatus } from "../../../contract";
import {
  useCodeMapSettings,
  useCodeMapSettingsSaved,
  useProviders,
  useSelectedMergeModelPreset,
} from "../../core";
import { selectionDisplayNames } from "../../models";
import { isFromNamingModel, type NamingState } from "./readStatus";

/** Whether a model can name the map's areas. The host is only asked if there may be a problem. */
export function useCanCurate(status: CodeMapStatus | null): NamingState {
  const [answer, setAnswer] = useState<NamingState>({ canCurateNow: false, unusableHelper: null });
  const { namingModel } = useCodeMapSettings();
  const helper = useSelectedMergeModelPreset();
  const providers = useProviders();
  const doubts = [
    status?.curationReason === "no_provider" && !status.curated,
    status?.namingSkipped,
    namingModel,
  ];
  const isInDoubt = doubts.some(Boolean);
  const circumstances = JSON.stringify([
    doubts,
    helper?.provider_id,
    helper?.model_id,
    providers.filter(({ apiKey }) => apiKey.trim()).map(({ id }) => id),
    useCodeMapSettingsSaved(),
  ]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the host's answer depends on `circumstances`
  useEffect(() => {
    if (!isInDoubt)
      return setAnswer((kept) =>
        isFromNamingModel(kept.unusableHelper) ? { ...kept, unusableHelper: null } : kept,
      );
    let isCurrent = true;
    // The timer is needed because changed settings are sent to the host by an effect that runs after this one.
    const timer = setTimeout(async () => {
      const given = await window.hostAPI?.codeMapCanCurate().catch(() => null);
      if (given && isCurrent)
        setAnswer({ canCurateNow: given.available, unusableHelper: given.unusableHelper });
    });
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isInDoubt, circumstances]);

  const { unusableHelper } = answer;
  // The host knows only the id of a removed provider, so the name comes from the window.
  return namingModel && unusableHelper && isFromNamingModel(unusableHelper)
    ? { ...answer, unusableHelper: { ...unusableHelper, ...selectionDisplayNames(namingModel, providers) } }
    : answer;
}
