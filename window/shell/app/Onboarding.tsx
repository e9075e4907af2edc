import { useEffect, useState } from "react";
import { isOrbStageVisible, OrbOverlayHost, RealtimeOnboarding, useOrbStageStore } from "../../companion";
import { useCurrentProjectPath } from "../../core";
import { motionTokens, usePresence } from "../../kit";
import { useSettingsModalStore } from "../../settings";
import { useDocsViewerStore } from "../docs/docsViewerStore";
import type { useOnboardingGate } from "./useOnboardingGate";

/**
 * The onboarding, and the orb that then flies to the companion's button. Both are loaded only when they are
 * shown.
 */
export function Onboarding({ mode, isOver, onComplete, onExit }: ReturnType<typeof useOnboardingGate>) {
  const { shown, isLeaving } = usePresence(mode, motionTokens.duration.slow);
  const stage = useOrbStageStore((state) => state.stage);
  const orb = usePresence(isOrbStageVisible(stage) || undefined, motionTokens.duration.smooth);
  const [isPicking, onPickingFolder] = useState(false);
  const hasSettings = useSettingsModalStore(({ isOpen }) => isOpen);
  const hasDocs = useDocsViewerStore(({ isOpen }) => isOpen);
  const isCovered = hasSettings || hasDocs || isPicking;
  // Without a project there is no companion button for the orb to fly to.
  const isStranded = !useCurrentProjectPath() && stage === "hold";
  useEffect(() => {
    if (isStranded) useOrbStageStore.getState().dismiss();
  }, [isStranded]);
  return (
    <>
      {shown && (
        <RealtimeOnboarding
          mode={shown}
          isPickingFolder={isPicking}
          {...{ isOver, isLeaving, isCovered, onPickingFolder, onComplete, onExit }}
        />
      )}
      {orb.shown && <OrbOverlayHost yieldToModal={isCovered} />}
    </>
  );
}
