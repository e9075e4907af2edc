/*
 * Prepares the layout while the orb's stage leads up to the flight, then starts the flight from
 * the "hold" stage. The stage store drives both effects, and the flight's callback ends by
 * dismissing the stage.
 */
import { useEffect } from "react";
import { loadGreeting, useOrbStageStore } from "../../companion";
import { useCompanionConfig } from "../../core";
import { motionTokens } from "../../kit";
import { useLayoutStore } from "./layoutStore";

const HOLD_MS = 400;
/**
 * The target when the companion's button isn't in the document.
 */
const FALLBACK_DOCK = { x: 16, y: 120, width: 48, height: 48 };

/** Lets the onboarding's orb fly into the companion's button. */
export function useOrbHandoff(projectPath: string | null) {
  const stage = useOrbStageStore((state) => state.stage);
  const { enabled } = useCompanionConfig();
  // One boolean covers three stages, so moving from "preload" to "farewell" doesn't run the effect
  // again and reopen a panel that was closed meanwhile.
  const isArriving = enabled && projectPath !== null && ["preload", "farewell", "hold"].includes(stage);
  useEffect(() => {
    if (!isArriving) return;
    useLayoutStore.getState().showTopPanel("companion");
    useLayoutStore.getState().setTerminalCollapsed(true);
  }, [isArriving]);

  useEffect(() => {
    if (stage !== "hold" || !projectPath) return;
    const { dismiss, requestFlight } = useOrbStageStore.getState();
    const fly = () =>
      requestFlight({
        toRect:
          document.querySelector(".side-panel-button-companion")?.getBoundingClientRect() ?? FALLBACK_DOCK,
        onSettled() {
          void loadGreeting().then(({ injectWorkspaceGreeting }) => injectWorkspaceGreeting(projectPath));
          setTimeout(dismiss, motionTokens.duration.smooth);
        },
      });
    // With the companion disabled there is nowhere to fly, so the stage is just dismissed after
    // the same 400 ms.
    const timer = setTimeout(enabled ? fly : dismiss, HOLD_MS);
    return () => clearTimeout(timer);
  }, [stage, enabled, projectPath]);
}
