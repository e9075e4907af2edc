import { create } from "zustand";

export type OrbStage =
  "hidden" | "onboarding" | "preload" | "farewell" | "hold" | "entering" | "docked" | "gone";
export type MicState = "idle" | "listening" | "thinking" | "speaking";
type Rect = Pick<DOMRect, "x" | "y" | "width" | "height">;

interface OrbState {
  stage: OrbStage;
  anchorRect: Rect | null;
  flightTarget: Rect | null;
  micState: MicState;
  /** returns how loud the voice is; the orb reads it in every frame */
  getLevel(): number;
  onFlightSettled?: () => void;
  /** shows the orb at this place in the onboarding, unless the orb has already begun to leave */
  setAnchorRect(rect: Rect): void;
  beginPreload(): void;
  beginFarewell(): void;
  markFarewellDone(): void;
  requestFlight(flight: { toRect: Rect; onSettled(): void }): void;
  markFlightSettled(): void;
  dismiss(): void;
}

export const isOrbStageVisible = (stage: OrbStage): boolean => stage !== "hidden" && stage !== "gone";

/** Where the orb is on its way from the onboarding to the side panel. A step in the wrong order does nothing. */
export const useOrbStageStore = create<OrbState>()((set, get) => {
  const move = (from: OrbStage[], change: Partial<OrbState>) => from.includes(get().stage) && set(change);
  return {
    stage: "hidden",
    anchorRect: null,
    flightTarget: null,
    micState: "idle",
    getLevel: () => 0,
    setAnchorRect: (anchorRect) =>
      move(["hidden", "gone", "onboarding"], { stage: "onboarding", anchorRect }),
    beginPreload: () => move(["onboarding"], { stage: "preload" }),
    beginFarewell: () => move(["preload", "onboarding"], { stage: "farewell", micState: "idle" }),
    markFarewellDone: () => move(["farewell"], { stage: "hold" }),
    requestFlight: ({ toRect, onSettled }) =>
      move(["hold", "onboarding"], { stage: "entering", flightTarget: toRect, onFlightSettled: onSettled }),
    markFlightSettled() {
      const { stage, onFlightSettled } = get();
      if (stage !== "entering") return;
      set({ stage: "docked", onFlightSettled: undefined });
      onFlightSettled?.();
    },
    dismiss: () => isOrbStageVisible(get().stage) && set({ stage: "gone", onFlightSettled: undefined }),
  };
});
